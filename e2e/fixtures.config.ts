import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import app from '../vite.config.ts'

/** Small pages that show the platform layer at work; they are built for the browser tests alone. */
export default defineConfig({
  plugins: [vue()],
  resolve: app.resolve,
  css: app.css,
  build: { target: 'es2022', emptyOutDir: true },
})
