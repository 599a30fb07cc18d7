/** Mock browser with one window. Tests close it by emptying `windows`. */
module.exports = class WebDriverManager {
  static started = []
  windows = []

  async initialize(_headless, options) {
    this.options = options
    this.windows = ['main']
    WebDriverManager.started.push(this)
  }
  getDriver() {
    return { getAllWindowHandles: async () => this.windows }
  }
  async getSafeDriver(_headless, options) {
    if (!this.windows.length) await this.initialize(false, options)
    return this.getDriver()
  }
  async cleanup() {
    this.windows = []
  }
}
