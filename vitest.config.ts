import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import type { Reporter } from 'vitest/node'
import page from './vite.config'

/** Keeps tests away from the developer's own user data. */
const env = { CORVANTA_USER_DATA: join(tmpdir(), `corvanta-tests-${process.pid}`) }

/** Images keep their URLs: `vitest related` could not resolve `/icon.png`. */
const common = { plugins: [vue({ template: { transformAssetUrls: false } })], resolve: page.resolve }

/** Prints why a test needed a second try. */
const firstTries: Reporter = {
  onTestCaseResult(test) {
    const { state, errors = [] } = test.result()
    if (state === 'passed')
      for (const { stack } of errors) console.error(`\n${test.fullName}: first try\n${stack}\n`)
  },
}

/** `unit` tests take milliseconds. `browser` tests (`*.browser.test.ts` and all of `e2e/`) use a real Chromium. */
export default defineConfig({
  test: {
    reporters: ['default', firstTries],
    projects: [
      {
        ...common,
        test: {
          name: 'unit',
          setupFiles: 'app/testing/page-globals.ts',
          env,
          include: ['{app,bridge,main,server,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
          // For busy machines.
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
          // The default of one second is too short for a busy machine.
          expect: { poll: { timeout: 20_000 } },
        },
      },
    ],
  },
})
