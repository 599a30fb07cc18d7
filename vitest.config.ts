import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import page from './vite.config'

/** Tests neither read nor write what the developer's own installation keeps. */
const env = { CORVANTA_USER_DATA: join(tmpdir(), `corvanta-tests-${process.pid}`) }

/** Images keep their URLs: `vitest related` could not resolve `/icon.png`. */
const common = { plugins: [vue({ template: { transformAssetUrls: false } })], resolve: page.resolve }

/**
 * Two kinds of tests: `unit` runs in milliseconds beside the code it tests; `browser` drives a real Chromium
 * (files named `*.browser.test.ts`, and everything in `e2e/`).
 */
export default defineConfig({
  test: {
    projects: [
      {
        ...common,
        test: {
          name: 'unit',
          setupFiles: 'app/testing/page-globals.ts',
          env,
          include: ['{app,bridge,main,server,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
          // They take milliseconds, but the machine may be busy with other things.
          testTimeout: 20_000,
          hookTimeout: 30_000,
        },
      },
      {
        ...common,
        test: {
          name: 'browser',
          env,
          include: ['{app,main,server,scripts}/**/*.browser.test.ts', 'e2e/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 90_000,
        },
      },
    ],
  },
})
