import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { GetModuleInfo } from 'rollup'
import { defineConfig } from 'vite'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What the window shows first, whoever signs in. */
const SHOWN_FIRST = [
  'main.ts',
  'shell/login/LoginPage.vue',
  'shell/header/TitleBar.vue',
  'shell/confirm/ConfirmCardModal.vue',
  'shell/ui/dialogs/DialogHost.vue',
  'shell/ToastHost.vue',
].map((path) => here(`app/${path}`))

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

/** The page: built into dist/page, or served with reloading by `npm run dev`. */
export default defineConfig({
  root: here('app'),
  base: '/',
  publicDir: here('assets/public'),
  plugins: [vue()],
  resolve: {
    alias: [
      { find: /^@bridge/, replacement: here('bridge') },
      { find: /^@\//, replacement: here('app') + '/' },
    ],
  },
  build: {
    outDir: here('dist/page'),
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 1500,
    // Many small files take longer to fetch than a few of this size.
    rollupOptions: { output: { experimentalMinChunkSize: 40_000, manualChunks: firstFile() } },
  },
})
