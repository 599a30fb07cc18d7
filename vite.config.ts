import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { GetModuleInfo } from 'rollup'
import subsetFont from 'subset-font'
import { defineConfig, type Plugin } from 'vite'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What the window shows first, whoever signs in. */
const SHOWN_FIRST = ['main.ts', 'shell/login/LoginPage.vue', 'shell/header/TitleBar.vue'].map((path) =>
  here(`app/${path}`),
)

const START = ['/app/main.ts', '/app/index.html', 'vite/modulepreload-polyfill.js']

/**
 * All of it comes in one script and one style sheet: a file costs more by its number than by its size. The start script
 * itself stays outside, because it waits while it runs, and every other file would wait with it.
 */
function firstFile() {
  let first: Set<string> | undefined
  return (id: string, { getModuleInfo }: { getModuleInfo: GetModuleInfo }) => {
    if (!first) {
      first = new Set(SHOWN_FIRST)
      for (const module of first) getModuleInfo(module)?.importedIds.forEach((needed) => first!.add(needed))
      first.delete(SHOWN_FIRST[0])
    }
    // Named, so that no small piece of another page is put beside it.
    if (START.some((name) => id.endsWith(name))) return 'start'
    return first.has(id) ? 'first' : undefined
  }
}

const FONT = 'pretendard/dist/web/variable/woff2/PretendardVariable.woff2'

/** Puts the letters that the login page's own texts need into its style sheet, in place of the whole font. */
function loginLetters(): Plugin {
  return {
    name: 'login-letters',
    apply: 'build',
    enforce: 'pre',
    async transform(css, id) {
      if (!id.endsWith('login/letters.css')) return
      const folder = dirname(id)
      const texts = readdirSync(folder).map((file) => readFileSync(join(folder, file), 'utf8'))
      const letters = await subsetFont(readFileSync(here(`node_modules/${FONT}`)), texts.join(''), {
        targetFormat: 'woff2',
        variationAxes: { wght: { min: 400, max: 700 } },
        noLayoutClosure: true,
      })
      return css.replace(FONT, `data:font/woff2;base64,${letters.toString('base64')}`)
    },
  }
}

/** The page: built into dist/page, or served with reloading by `npm run dev`. */
export default defineConfig({
  root: here('app'),
  base: '/',
  publicDir: here('assets/public'),
  plugins: [vue(), loginLetters()],
  resolve: {
    alias: [
      { find: /^@bridge/, replacement: here('bridge') },
      { find: /^@\//, replacement: here('app') + '/' },
    ],
  },
  // A page is loaded anew when the development server finds out about a package; a worker would fail.
  optimizeDeps: { include: ['fflate', '@e965/xlsx'] },
  build: {
    outDir: here('dist/page'),
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 1500,
    // Many small files take longer to fetch than a few of this size.
    rollupOptions: { output: { experimentalMinChunkSize: 40_000, manualChunks: firstFile() } },
  },
})
