import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { chromiumPath } from './scripts/chromium.ts'
import { keptModules } from './scripts/keptModules.ts'
import { LongestFirst } from './scripts/longestFirst.ts'
import { previewLibraries } from './scripts/previewLibraries.ts'
import { sandboxComputer } from './scripts/sandboxComputer.ts'
import { testsAlone } from './scripts/testsAlone.ts'

/**
 * A microphone and a camera that show and say the same to every test; sounds start without a tap, and the screens of
 * computers are seen without a network, too. All pages are drawn by one thread, for which the tests would wait: half
 * the resolution is a quarter of its work.
 */
const fakeDevices = [
  '--force-device-scale-factor=0.5',
  '--allow-loopback-in-peer-connection',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  '--autoplay-policy=no-user-gesture-required',
]

/** How long a test waits for one thing. A busy machine needs its time; what never comes doesn't take a minute. */
const patience = 30_000

const logic = {
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: patience } },
  environment: 'node',
  setupFiles: ['./scripts/patience.ts'],
  include: ['src/**/*.test.ts', 'sandbox/**/*.test.ts', 'scripts/**/*.test.ts'],
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      { test: { ...logic, name: 'logic', isolate: false, exclude: [...testsAlone, 'sandbox/**'] } },
      { test: { ...logic, name: 'logic, alone', include: [...testsAlone, 'sandbox/**/*.test.ts'] } },
      {
        plugins: [react({ compiler: true }), previewLibraries(), sandboxComputer(), keptModules()],
        test: {
          name: 'components',
          // A run begins with whole rooms, whose code a busy machine takes minutes to fetch. What fails shows by `patience`.
          testTimeout: 300_000,
          hookTimeout: 60_000,
          include: ['src/**/*.test.tsx'],
          setupFiles: ['./scripts/patience.ts', './scripts/componentSetup.ts'],
          expect: { poll: { timeout: patience } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              actionTimeout: patience,
              launchOptions: { executablePath: chromiumPath(), args: fakeDevices },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
    ],
  },
})
