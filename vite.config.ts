import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { GetModuleInfo } from 'rollup'
import subsetFont from 'subset-font'
import { defineConfig, type Plugin } from 'vite'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Modules needed to show the login page and the title bar. */
const SHOWN_FIRST = ['main.ts', 'shell/login/LoginPage.vue', 'shell/header/TitleBar.vue'].map((path) =>
  here(`app/${path}`),
)

/** All shared components. They come after the first screen, which needs few of them, in one script before any page. */
const COMPONENTS = here('app/shell/ui/index.ts')

const START = ['/app/main.ts', '/app/index.html', 'vite/modulepreload-polyfill.js']

/**
 * Puts these modules into one script and one style sheet, because many files load more slowly than one large one. The start
 * script is separate: it awaits others while it runs, and all modules in its file would have to wait.
 */
function firstFile() {
  let first: Set<string> | undefined
  let components: Set<string>
  return (id: string, { getModuleInfo }: { getModuleInfo: GetModuleInfo }) => {
    const withImports = (modules: string[]) => {
      const all = new Set(modules)
      for (const module of all) getModuleInfo(module)?.importedIds.forEach((needed) => all.add(needed))
      return all
    }
    if (!first) {
      first = withImports(SHOWN_FIRST)
      if (first.has(COMPONENTS)) throw new Error('The first screen must import components by their own files')
      first.delete(SHOWN_FIRST[0])
      components = withImports([COMPONENTS])
    }
    // Without a name of its own, the start script would also get small modules of other pages.
    if (START.some((name) => id.endsWith(name))) return 'start'
    if (first.has(id)) return 'first'
    return components.has(id) ? 'components' : undefined
  }
}

const FONT = 'pretendard/dist/web/variable/woff2/PretendardVariable.woff2'

/** Replaces the font in the login page's style sheet with the letters of that page. */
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

/** Builds the frontend into `dist/page`, or serves it for `npm run dev`. */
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
  // When the development server discovers a package late, it reloads the page, and a worker that needs it fails.
  optimizeDeps: { include: ['fflate', '@e965/xlsx'] },
  build: {
    outDir: here('dist/page'),
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 1500,
    // Many small files load more slowly than a few of this size.
    rollupOptions: { output: { experimentalMinChunkSize: 40_000, manualChunks: firstFile() } },
  },
})
