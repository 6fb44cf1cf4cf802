/*
 * Plays an Android phone that denies the location, and follows the picker from the refusal to the
 * address after the permission has changed, with window focus events standing for the user's
 * return.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android', '?location=denied')
const { setLocale } = await import('#i18n/locale.ts')
const { testRelay } = await import('#relay/testRelay.ts')
const { closeWith } = await import('#ui/layers/Over.tsx')
const { LocationPicker } = await import('./LocationPicker.tsx')
setLocale('zh')

test('a refusal is over once whoever went to the settings returns, and nobody is asked before', async () => {
  const { ctl } = testRelay('ye', { 'GET /app/im/geo/regeo': { address: '中山路 1 号', pois: [] } })
  await render(<LocationPicker ctl={ctl} onPick={() => {}} onCancel={closeWith(() => {})} />)
  const refusal = page.getByText('没有定位权限,去系统设置里打开')
  await expect.element(refusal).toBeVisible()
  const looks = (method: string) => phone.calls.filter((call) => call.method === method).length
  window.dispatchEvent(new Event('focus'))
  // The check runs after the event, so its call is awaited first; otherwise the refusal below
  // would be seen before anything could have changed it.
  await expect.poll(() => looks('checkPermissions')).toBe(1)
  await expect.element(refusal).toBeVisible()
  // The one request stems from opening the picker; a second would mean that returning had asked
  // the user.
  expect(looks('requestPermissions')).toBe(1)

  phone.setOption('location', '')
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByText('中山路 1 号')).toBeVisible()
  await expect.element(refusal).not.toBeInTheDocument()
})
