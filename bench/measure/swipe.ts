import type { CDPSession } from '@playwright/test'

/** A thumb pushes a list up, or down, again and again; what is pushed fast goes on by itself. */
export async function swipe(
  devTools: CDPSession,
  times: number,
  ms: number,
  direction: 'up' | 'down' = 'up',
) {
  const [from, to] = direction === 'up' ? [700, 200] : [200, 700]
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 150, y }] })
  for (let time = 0; time < times; time++) {
    await touch('touchStart', from)
    const start = performance.now()
    for (let part = 0; part < 1; ) {
      await new Promise((resolve) => setTimeout(resolve, 8))
      part = Math.min(1, (performance.now() - start) / ms)
      await touch('touchMove', from + (to - from) * part)
    }
    await touch('touchEnd')
    await new Promise((resolve) => setTimeout(resolve, 250))
  }
}
