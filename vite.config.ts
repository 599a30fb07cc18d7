import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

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
  build: { outDir: here('dist/page'), emptyOutDir: true, target: 'chrome120', chunkSizeWarningLimit: 1500 },
})
