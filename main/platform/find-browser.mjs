// Plain JavaScript: the start script needs it before any package is installed.
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const inFolders = (folders, paths) =>
  paths.flatMap((path) => folders.filter(Boolean).map((folder) => join(folder, path)))

function candidates() {
  const { env, platform } = process
  if (platform === 'win32') {
    const folders = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
    return inFolders(folders, [
      'Google/Chrome/Application/chrome.exe',
      'Microsoft/Edge/Application/msedge.exe',
    ])
  }
  if (platform === 'darwin') {
    const folders = ['/Applications', join(env.HOME ?? '', 'Applications')]
    const names = ['Google Chrome', 'Chromium', 'Microsoft Edge']
    return inFolders(
      folders,
      names.map((name) => `${name}.app/Contents/MacOS/${name}`),
    )
  }
  const names = ['google-chrome', 'google-chrome-stable', 'chromium', 'chromium-browser', 'microsoft-edge']
  return inFolders((env.PATH ?? '').split(delimiter), names)
}

/** Path of the installed Chrome, Chromium or Edge, or null. `CORVANTA_BROWSER` overrides it. */
export function findBrowser() {
  const named = process.env.CORVANTA_BROWSER
  if (named) return existsSync(named) ? named : null
  return candidates().find((path) => existsSync(path)) ?? null
}
