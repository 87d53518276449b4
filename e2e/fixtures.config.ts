import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import app from '../vite.config.ts'

/** Builds the small pages on which the browser tests check the platform layer. */
export default defineConfig({
  plugins: [vue()],
  resolve: app.resolve,
  css: app.css,
  build: { target: 'es2022', emptyOutDir: true },
})
