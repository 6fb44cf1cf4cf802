/*
 * Runs the status bar's queue against plugins that only write down what they were told. The
 * functions under test return no promise, so each test polls `calls` until the queue has got that
 * far. Queue and chrome live in the module and outlast a test; only the record and the refusal are
 * reset.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { applyStatusBarColor, hideStatusBar, setStatusBarChrome } from './statusBar.ts'

const calls: unknown[][] = []
/**
 * Mock factories are lifted above the file's constants, and `vi.hoisted` creates this object
 * before them.
 */
const header = vi.hoisted(() => ({ refuses: false }))

vi.mock('#platform/native.ts', () => ({ isNativeApp: true, isAndroid: true }))
vi.mock('#platform/plugins/miniAppScreen.ts', () => ({
  nativeMiniAppScreenPlugin: () => ({
    setHeaderChrome: async (chrome: object) => {
      if (header.refuses) throw new Error('no such header')
      calls.push(['header', chrome])
    },
  }),
}))
vi.mock('@capacitor/status-bar', () => {
  const told = (name: string) => async (options?: object) => void calls.push([name, options])
  return {
    Style: { Light: 'LIGHT', Dark: 'DARK' },
    StatusBar: {
      setStyle: async ({ style }: { style: string }) => {
        // Only the light style is slow: without the queue, the dark one asked for second would be
        // written down first.
        if (style === 'LIGHT') await new Promise((resolve) => setTimeout(resolve, 20))
        calls.push(['style', style])
      },
      setBackgroundColor: told('color'),
      hide: told('hide'),
      show: told('show'),
    },
  }
})

beforeEach(() => {
  calls.length = 0
  header.refuses = false
})

test('a slow call never lets an earlier colour win', async () => {
  setStatusBarChrome(true, '#ffffff', true)
  applyStatusBarColor('#000000')
  await expect.poll(() => calls).toHaveLength(4)
  const chrome = { glass: true, chatBottom: true }
  expect(calls).toEqual([
    ['style', 'LIGHT'],
    ['header', { color: '#ffffff', ...chrome, darkIcons: true }],
    ['style', 'DARK'],
    ['header', { color: '#000000', ...chrome, darkIcons: false }],
  ])
})

test('a shell that refuses the header gets a plain colour', async () => {
  // The rejected call is never recorded, so the plain colour comes second, right after the style.
  header.refuses = true
  applyStatusBarColor('#000000')
  await expect.poll(() => calls).toHaveLength(2)
  expect(calls[1]).toEqual(['color', { color: '#000000' }])
})

test('a viewer that closes at once never hides the bar', async () => {
  // The bar is shown again before the queued hiding has begun, so `hidden` is already false when
  // that runs.
  hideStatusBar()()
  await expect.poll(() => calls).toEqual([['show', undefined]])
  const show = hideStatusBar()
  await expect.poll(() => calls.at(-1)).toEqual(['hide', undefined])
  show()
  await expect.poll(() => calls.at(-1)).toEqual(['show', undefined])
})
