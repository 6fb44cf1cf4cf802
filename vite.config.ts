import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { bootPage } from './scripts/bootPage.ts'
import { builtModules } from './scripts/builtModules.ts'
import { contentPolicy } from './scripts/contentPolicy.ts'
import { diagramPatterns } from './scripts/diagramPatterns.ts'
import { previewLibraries } from './scripts/previewLibraries.ts'

/**
 * Whoever builds the app waits for its address, not for the bundler's own timings, nor for word that code fetched on
 * demand is there already.
 */
const checks = { bundlerTimings: false, ineffectiveDynamicImport: false }

export default defineConfig({
  base: './',
  plugins: [
    react({ compiler: true }),
    bootPage(),
    contentPolicy(),
    diagramPatterns(),
    builtModules(),
    previewLibraries(),
  ],
  // Workers fetch what they need when they need it, as the page does.
  worker: { format: 'es', rolldownOptions: { checks } },
  build: {
    target: ['chrome107', 'safari16'],
    assetsInlineLimit: 0,
    // Large ones are meant; `npm run size` has the limits.
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    rolldownOptions: {
      checks,
      output: {
        entryFileNames: 'assets/[name]-[hash].js',
        chunkFileNames: 'assets/[name]-[hash].js',
        assetFileNames: 'assets/[name]-[hash][extname]',
        // The entry's own file is watched by the boot page; all that it needs comes in one more. Each step of a
        // start comes in one file too, for a slow phone takes a while over each of a hundred small ones.
        codeSplitting: {
          groups: [
            {
              name: 'first',
              tags: ['$initial'],
              test: (id) => !/(index\.html|entry\.tsx)$/.test(id),
              priority: 4,
            },
            // What a visitor may need doesn't come with the app behind the sign-in.
            {
              name: 'account',
              test: /\/(consent\/LaunchConsentGate\.tsx|providers\/(apple|google)\.ts)$/,
              priority: 3,
            },
            { name: 'session', test: /\/SessionShell\.tsx$/, priority: 2 },
            { name: 'tabs', test: /\/SignedInApp\.tsx$/, priority: 1 },
            // Work that nobody sees begins at once, so it has to stay light.
            { name: 'unseen', test: /\/(SessionMirror\.ts|CallSaveSheet\.tsx)$/ },
            // The lighter tabs don't wait for the heavier ones.
            { name: 'chats', test: /\/MobileIM\.tsx$/ },
            { name: 'people', test: /\/(ColleagueDirectory|MiniAppsScreen)\.tsx$/ },
            { name: 'me', test: /\/MeTab\.tsx$/ },
            {
              name: 'assistant',
              test: /\/(AssistantMainChat\.tsx|prepareAssistantChat\.ts|HostSessionList\.tsx|CloudLastChatPreview\.tsx)$/,
            },
          ],
        },
      },
    },
  },
})
