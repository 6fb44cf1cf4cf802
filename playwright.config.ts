import { defineConfig } from '@playwright/test'
import { chromiumPath } from './scripts/chromium.ts'

export default defineConfig({
  testDir: 'journeys',
  fullyParallel: true,
  // A journey keeps little more than one processor busy.
  workers: '75%',
  timeout: 90_000,
  retries: 2,
  expect: { timeout: 20_000 },
  reporter: [['list']],
  // Its browsers hear words of their own, so no other journey can use them: at the end most workers would stand idle.
  projects: [
    { name: 'interpreter', testMatch: 'interpreter.spec.ts' },
    { name: 'all others', testIgnore: 'interpreter.spec.ts' },
  ],
  use: {
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    hasTouch: true,
    launchOptions: {
      executablePath: chromiumPath(),
      // Every computer that runs this hears the same sound.
      args: [
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
        // Without a network, the screens of computers are seen all the same.
        '--allow-loopback-in-peer-connection',
        // Browsers of many phones never ask again for a module that once failed to arrive.
        '--disable-features=ModuleMapDoNotCacheFailedFetch',
      ],
    },
  },
})
