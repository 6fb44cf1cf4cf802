/*
 * Checks on a simulated Android phone that `HtmlPreview` shows a page while frames run apart, and
 * a notice once they don't.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android', '?frames=apart')
/**
 * Imported only after the phone is set up, as static imports would be evaluated before it.
 */
const { setLocale } = await import('#i18n/locale.ts')
const { HtmlPreview } = await import('./HtmlPreview.tsx')

test('a phone shows a web page only when it runs foreign scripts apart from the app', async () => {
  setLocale('zh')
  const load = async () => new Blob(['<p>hello</p>'])
  const { rerender } = await render(<HtmlPreview key="1" name="a.html" size={0} load={load} />)
  await expect.element(page.getByTitle('a.html')).toBeVisible()
  phone.setOption('frames', 'together')
  // Another key mounts the component afresh; otherwise its effect wouldn't ask again.
  await rerender(<HtmlPreview key="2" name="a.html" size={0} load={load} />)
  await expect.element(page.getByText('当前版本无法预览 HTML，请保存后打开')).toBeVisible()
})
