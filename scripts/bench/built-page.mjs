/*
 * Gives a benchmark a page that holds one built script and nothing else of the program. Vite
 * bundles the script into a temporary folder, then a browser opens an empty document and receives
 * the styles and the script from there. `measure` gets that page, and its result is returned after
 * the browser and the folder are gone.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { build, loadConfigFromFile } from 'vite'
import { findBrowser } from '../../main/platform/find-browser.mjs'

/** Builds a script of this folder, runs it in an empty page and passes the page to `measure`. */
export async function withBuiltPage(script, measure) {
  const name = basename(script, '.ts')
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: ['--no-sandbox'],
  })
  try {
    // Replaces the output options of `vite.config.ts`, to get a single script.
    const { config } = await loadConfigFromFile({ command: 'build', mode: 'production' })
    // The loaded config is passed in directly, so `configFile: false` keeps Vite from loading it a
    // second time.
    await build({
      ...config,
      configFile: false,
      logLevel: 'error',
      publicDir: false,
      build: {
        outDir: folder,
        assetsInlineLimit: 0,
        rollupOptions: {
          input: join(import.meta.dirname, script),
          output: {
            format: 'iife',
            inlineDynamicImports: true,
            entryFileNames: 'page.js',
            assetFileNames: '[name][extname]',
          },
        },
      },
    })
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } })
    // Gives the document a `file:` address, which it keeps when `setContent` replaces the content.
    await page.goto(pathToFileURL(folder).href)
    await page.setContent('<!doctype html><body></body>')
    // A build may produce only one of these styles or none, so a missing file is skipped.
    for (const file of ['style.css', `${name}.css`]) {
      await page.addStyleTag({ path: join(folder, file) }).catch(() => {})
    }
    await page.addScriptTag({ path: join(folder, 'page.js') })
    // The `await` matters: without it, `finally` would close the browser while `measure` still
    // runs.
    return await measure(page)
  } finally {
    await browser.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
