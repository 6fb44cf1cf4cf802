import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** Opening a small app in the built app, on a phone whose processor is four times as slow as this one. */

const app = { id: 'convert-inch', name: '英寸' }

const { close, page, sandbox, signIn, slow } = await openPhone('measure/watchOpening.js')
const button = (name: string | RegExp) => page.getByRole('button', { name })

try {
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()
  await button(/^小程序/).tap()
  await page.getByRole('searchbox').fill(app.name)
  await button(app.name).first().waitFor()
  await slow()

  const beyond: number[] = []
  for (let round = 0; round < 9; round++) {
    const alone = await page.evaluate(loadAlone, `${sandbox.url}/app/miniapp-runtime/${app.id}/index.html`)
    await page.evaluate(`void (globalThis.shown = opening('[role="dialog"] :not([inert]) > iframe'))`)
    await button(app.name).first().tap()
    beyond.push(((await page.evaluate('shown')) as number) - alone)
    await button('关闭').last().tap()
    await page.waitForTimeout(500)
  }
  report('until a small app is there, beyond its own load, ms', median(beyond), 500)
} finally {
  await close()
}

/** How long the app's page needs by itself until it says that it is ready. */
async function loadAlone(address: string) {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-scripts')
  frame.src = `${address}?nonce=${'n'.repeat(32)}`
  const start = performance.now()
  await new Promise((resolve) => {
    addEventListener('message', resolve, { once: true })
    document.body.append(frame)
  })
  frame.remove()
  return performance.now() - start
}
