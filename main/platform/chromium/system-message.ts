import type { MessageBox } from '../index'
import { powershell, run } from '../system'

const WINDOWS_BOX =
  'Add-Type -AssemblyName System.Windows.Forms; [void][System.Windows.Forms.MessageBox]::Show($env:BOX_TEXT, $env:BOX_TITLE)'
const MAC_BOX = 'on run {title, message}\ndisplay alert title message message\nend run'

/** Shows a message with the system's own tools, for when no browser window can open. */
export async function showSystemMessage({ title, message, detail }: MessageBox) {
  const text = [message, detail].filter(Boolean).join('\n\n')
  console.error(`${title}: ${text}`)
  const within = 10 * 60_000
  try {
    if (process.platform === 'win32')
      await powershell(WINDOWS_BOX, { within, env: { BOX_TEXT: text, BOX_TITLE: title } })
    else if (process.platform === 'darwin') await run('osascript', ['-e', MAC_BOX, title, text], { within })
    else if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
      await run('zenity', ['--info', '--title', title, '--no-markup', '--text', text], { within })
  } catch {
    // The text is on the console and in the log.
  }
}
