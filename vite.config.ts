import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What the window shows first, whoever signs in: fetched together with the page instead of one after the other. */
const SHOWN_FIRST = /^(LoginPage|TitleBar|ConfirmCardModal|DialogHost|ToastHost)$/

const fetchFirst: Plugin = {
  name: 'fetch-first',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const files = new Set<string>()
      const take = (name: string) => {
        const chunk = bundle[name]
        if (files.has(name) || chunk?.type !== 'chunk') return
        files.add(name)
        chunk.imports.forEach(take)
        chunk.viteMetadata?.importedCss.forEach((css) => files.add(css))
      }
      for (const chunk of Object.values(bundle))
        if (chunk.type === 'chunk' && SHOWN_FIRST.test(chunk.name)) take(chunk.fileName)
      return [...files]
        .filter((file) => !html.includes(file))
        .map((file) => ({
          tag: 'link',
          attrs: {
            ...(file.endsWith('.css') ? { rel: 'preload', as: 'style' } : { rel: 'modulepreload' }),
            crossorigin: true,
            href: `/${file}`,
          },
          injectTo: 'head' as const,
        }))
    },
  },
}

/** The page: built into dist/page, or served with reloading by `npm run dev`. */
export default defineConfig({
  root: here('app'),
  base: '/',
  publicDir: here('assets/public'),
  plugins: [vue(), fetchFirst],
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
    rollupOptions: { output: { experimentalMinChunkSize: 40_000 } },
  },
})
