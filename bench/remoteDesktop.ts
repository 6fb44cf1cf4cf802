import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** A computer's desktop: the hand on it, and its picture on a phone whose processor is four times as slow as this one. */

const { close, devTools, page, signIn, slow } = await openPhone('remoteDesktop/watch.js')
const button = (name: string) => page.getByRole('button', { name, exact: true })
const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
  devTools.send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y: 300 }] })

try {
  await signIn()
  await button('电脑操作 · Studio Mac').click()
  await page.getByRole('menuitem', { name: '远程桌面' }).click()
  await page.getByText(/^\d+ ms$/).waitFor()
  await page.waitForTimeout(3000)

  await touch('touchStart', 100)
  for (let step = 0; step < 200; step++) {
    await touch('touchMove', 100 + Math.abs(100 - step))
    await page.waitForTimeout(8)
  }
  await touch('touchEnd')
  const delays = await page.evaluate<number[]>('inputDelays()')
  report('from a move of the finger to its input on the data channel, ms', median(delays), 16)

  await slow()
  await button('键盘').click()
  await page.getByRole('tab', { name: '输入法' }).click()
  const pictures = page.evaluate<number>('picturesWithin(10_000)')
  for (let letter = 0; letter < 90; letter++) {
    await page.keyboard.insertText('字')
    await page.waitForTimeout(100)
  }
  report('pictures of 30 a second that are missing while somebody types', 30 - (await pictures), 2)
} finally {
  await close()
}
// The computer's video doesn't survive an ordinary end.
process.exit()
