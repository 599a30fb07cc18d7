/*
 * Shows one small window at a time, with a fixed page for the download or for the installation.
 * `shown` is the content that should be visible and `window` the one that is open; they differ
 * while a window is opening. Each change closes the old window first, and the last percentage is
 * kept for a window that opens again.
 */
import { platform, type ChildWindow } from '../platform'

const page = (
  body: string,
) => `<!doctype html><html lang="ko"><meta charset="utf-8"><title>테보의료기</title><style>
  html, body { height: 100%; margin: 0 }
  body { display: flex; flex-direction: column; justify-content: center; gap: 8px; box-sizing: border-box;
    padding: 8px 24px; overflow: hidden; background: #f5f6f8; color: #1f2937; text-align: center; user-select: none;
    font: 14px/1.5 Pretendard, 'Malgun Gothic', 'Apple SD Gothic Neo', 'Noto Sans KR', sans-serif }
  h1 { margin: 0; font-size: 16px; font-weight: 600 }
  p { margin: 0 }
  .bar { height: 8px; border-radius: 4px; background: #dde1e7; overflow: hidden }
  #progress { width: 0; height: 100%; border-radius: 4px; background: #2563eb; transition: width .2s }
  #percent { color: #4b5563; font-variant-numeric: tabular-nums }
  .warning { color: #dc2626 }
</style><body>${body}</body></html>`

/**
 * `setPercent` finds the elements by the ids `progress` and `percent`, so these must stay the same
 * in both places.
 */
const DOWNLOADING = {
  width: 360,
  height: 120,
  title: '업데이트 다운로드 중...',
  html: page(
    '<h1>업데이트 다운로드 중...</h1><div class="bar"><div id="progress"></div></div><div id="percent">0%</div>',
  ),
}
const INSTALLING = {
  width: 400,
  height: 180,
  title: '업데이트 설치 중...',
  html: page(`<h1>업데이트 설치 중...</h1>
    <p>설치에 최대 1~2분 정도 걸릴 수 있습니다.<br>완료되면 프로그램이 자동으로 다시 실행됩니다.</p>
    <p class="warning">설치가 끝날 때까지 프로그램을 직접 종료하거나<br>다시 실행하지 마세요.</p>`),
}

/** Shows the download, then the installation. Opens again if the user closes it. */
export class ProgressWindow {
  private shown: typeof DOWNLOADING | null = null
  private window: ChildWindow | null = null
  private percent = 0

  /** While `mayClose` returns true, a closed window stays closed. */
  constructor(private mayClose: () => boolean) {}

  showDownload = () => this.show(DOWNLOADING)
  showInstallation = () => this.show(INSTALLING)

  private async show(content: typeof DOWNLOADING) {
    await this.close()
    this.shown = content
    const opened = await platform().openSmallWindow(content)
    // Opening takes time, and `close` or another `show` may have run meanwhile. This window is
    // then outdated, and nothing else would hold a reference to close it.
    if (this.shown !== content) return opened.close()
    this.window = opened
    // `close` clears `window` before it closes anything, so the comparison holds only if the
    // window was closed from outside this class.
    void opened.closed.then(() => {
      if (this.window === opened && !this.mayClose()) void this.show(content).catch(() => {})
    })
    // A new page starts at 0%. If the user closes the window at 40%, the next one continues there.
    await this.setPercent(this.percent)
  }

  async setPercent(percent: number) {
    // Stored before the check, so that a value that arrives while no window is ready is not lost.
    this.percent = percent
    if (this.shown !== DOWNLOADING) return
    // This function runs inside the page and can't use variables from here, so the number is
    // passed as an argument.
    const set = (percent: number) => {
      document.getElementById('progress')!.style.width = `${percent}%`
      document.getElementById('percent')!.textContent = `${percent}%`
    }
    // Fails while the window is opening or closing.
    await this.window?.page.evaluate(set, percent).catch(() => {})
  }

  async close() {
    const open = this.window
    this.shown = this.window = null
    await open?.close().catch(() => {})
  }
}
