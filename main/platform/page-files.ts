/*
 * Answers requests for the built page with a status, headers and a body. `pageFiles` starts
 * reading the assets named in `index.html` at once and returns a function that answers one path at
 * a time: first the settings and the page itself, then assets read ahead, then files on disk.
 */
import { existsSync, readFileSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import type { PageSettings } from '@bridge'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
  '.mp4': 'video/mp4',
}

const SETTINGS_SCRIPT = /<script\s+src="\/settings\.js"><\/script>/

interface PageFile {
  status: number
  headers: Record<string, string>
  body: Buffer
}

/** Reads the files that the page requests first, while the browser is still starting. */
function readAhead(folder: string) {
  const page = join(folder, 'index.html')
  // Without an `index.html` the list is empty, so creating the handler does not fail.
  const named = existsSync(page)
    ? readFileSync(page, 'utf8').matchAll(/(?:href|src)="(\/assets\/[^"]+)"/g)
    : []
  // The `catch` is attached at once, so a failed read can't become an unhandled rejection before
  // its path is requested. It yields null, and the request then looks on the disk.
  return new Map([...named].map(([, path]) => [path, readFile(join(folder, path)).catch(() => null)]))
}

/**
 * Serves the built page from its folder. A path without a file is a route of the page and gets `index.html`.
 * `/settings.js` holds the URLs of external services. `firstScript` runs before the page's own scripts.
 */
export function pageFiles(folder: string, settings: () => Promise<PageSettings>, firstScript = '') {
  const answer = (path: string, body: Buffer): PageFile => {
    const isImmutable = path.startsWith('/assets/')
    return {
      status: 200,
      headers: {
        'Content-Type': TYPES[extname(path)] ?? 'application/octet-stream',
        'Cache-Control': isImmutable ? 'public, max-age=31536000, immutable' : 'no-cache',
        'X-Content-Type-Options': 'nosniff',
      },
      body,
    }
  }
  // `</script` inside the code would end the tag early. In a JavaScript string `<\/script` has the
  // same value.
  const inline = (script: string) => `<script>${script.replaceAll('</script', '<\\/script')}</script>`
  const published = async () => `window.corvantaSettings = ${JSON.stringify(await settings())}`
  const page = async () => {
    const html = readFileSync(join(folder, 'index.html'), 'utf8')
    if (!firstScript) return answer('/index.html', Buffer.from(html))
    // The settings are inlined to save a request.
    const settingsScript = inline(await published())
    // The replacements are functions because `$&` or `$'` in a replacement string would be
    // expanded, and scripts or settings may contain them.
    const withScripts = html
      .replace('<head>', () => '<head>' + inline(firstScript))
      .replace(SETTINGS_SCRIPT, () => settingsScript)
    return answer('/index.html', Buffer.from(withScripts))
  }
  const ready = readAhead(folder)
  return async (path: string): Promise<PageFile> => {
    if (path === '/settings.js') return answer(path, Buffer.from(await published()))
    if (path === '/' || path === '/index.html') return page()
    const early = await ready.get(path)
    if (early) return answer(path, early)
    const file = normalize(join(folder, path))
    // The separator matters: with the folder `/app/dist`, the path `/app/dist-old/x` has the same
    // beginning but is not inside.
    if (file.startsWith(normalize(folder) + sep) && existsSync(file) && statSync(file).isFile())
      return answer(path, readFileSync(file))
    // A missing script or image gets a 404, since HTML in its place would only fail later as a
    // wrong type.
    if (extname(path))
      return { status: 404, headers: { 'Content-Type': 'text/plain' }, body: Buffer.from('') }
    return page()
  }
}
