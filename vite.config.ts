import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { bootPage } from './scripts/bootPage.ts'
import { contentPolicy } from './scripts/contentPolicy.ts'
import { previewLibraries } from './scripts/previewLibraries.ts'

export default defineConfig({
  base: './',
  plugins: [react({ compiler: true }), bootPage(), contentPolicy(), previewLibraries()],
  // Workers fetch what they need when they need it, as the page does.
  worker: { format: 'es' },
  build: {
    target: ['chrome107', 'safari16'],
    assetsInlineLimit: 0,
    rolldownOptions: {
      output: {
        entryFileNames: 'assets/[name]-[hash].js',
        chunkFileNames: 'assets/[name]-[hash].js',
        assetFileNames: 'assets/[name]-[hash][extname]',
        // The entry's own file is watched by the boot page; all that it needs comes in one more.
        codeSplitting: {
          groups: [
            { name: 'first', tags: ['$initial'], test: (id) => !/(index\.html|entry\.tsx)$/.test(id) },
          ],
        },
      },
    },
  },
})
