/*
 * Mock of the crawler scripts, for the demo and for tests. It runs every task without a browser. Tests can set the
 * result of a task type in `answers`, and read the received tasks in `calls`.
 */
const { appendFileSync, existsSync } = require('node:fs')
const { lookUps } = require('./insurer.js')
const { migrations } = require('./migration.js')

const answers = {}
const calls = []
const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms))

class CrawlingManager {
  static getInstance() {
    return (CrawlingManager.shared ??= new CrawlingManager('shared'))
  }

  driver = null
  isInitialized = false
  isProcessing = false

  constructor(category) {
    this.category = category
  }
  setWebdriverManager(browser) {
    this.browser = browser
  }

  async executeCrawling(type, task, options) {
    calls.push({ category: this.category, type, task, options, browser: this.browser })
    this.isProcessing = true
    const stopped = new Promise((_, reject) => (this.stop = () => reject(new Error('session closed'))))
    stopped.catch(() => {})
    try {
      return await Promise.race([stopped, this.answer(type, task)])
    } finally {
      this.isProcessing = false
    }
  }

  async answer(type, task) {
    if (answers[type]) return answers[type](task)
    if (migrations[type]) return migrations[type]({ ...task, type })
    globalThis.sendCrawlingProgress?.({
      type,
      status: 'progress',
      message: '공단 사이트에서 처리 중입니다...',
    })
    const {
      CORVANTA_CRAWLERS_RECEIVED: received,
      CORVANTA_CRAWLERS_PAUSE: ms = 1500,
      CORVANTA_CRAWLERS_HOLD: hold = '',
    } = process.env
    // Several programs append to this file, so that a test sees every claim that reached the insurer.
    if (received && task.client_info) appendFileSync(received, `${type} ${task.rental_info.claim_data_id}\n`)
    await pause(Number(ms))
    // A test decides when the task ends.
    while (existsSync(hold)) await pause(50)
    return { success: true, data: (await lookUps[type]?.(task)) ?? {} }
  }

  async cleanup() {
    this.stop?.()
    await this.browser?.cleanup()
  }
}

module.exports = { CrawlingManager, answers, calls }
