/*
 * These tests render widgets in a real browser and measure the iframe that comes out. The heights
 * they wait for (312, 90, 220) all differ from the 180 that WidgetPages starts with, so a test
 * can't pass before the page has told its own height.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { RunningWidgets } from './RunningWidgets.ts'

const endless = '<script>for (;;);</script>'
// The start is never ended, so the storage looks as it does after a freeze. WidgetFrame has to be
// imported afterwards and dynamically: a static import would be evaluated before this line.
new RunningWidgets(keyValue).start(endless)
const { WidgetFrame } = await import('./WidgetFrame.tsx')

const { ReplyBody } = await import('../message/ReplyBody.tsx')

setLocale('zh')

const frames = () => [...document.querySelectorAll('iframe')]
const height = () => frames()[0]?.getBoundingClientRect().height

test('a widget works in a frame that is as high as it is', async () => {
  await render(
    <WidgetFrame title="小灯" html='<div id="a"></div><script>a.style.height = "312px"</script>' />,
  )
  await expect.poll(height).toBe(312)
  await expect.element(page.getByText('小灯')).toBeVisible()
})

test('a low one leaves no room below', async () => {
  await render(<WidgetFrame html='<div style="height: 90px"></div>' />)
  await expect.poll(height).toBe(90)
})

test('one that froze the page before runs only when it is asked to', async () => {
  // The loop becomes for (;false;); and ends at once, so this markup is a different one from that
  // in the record.
  await render(<WidgetFrame html={endless.replace(';;', ';false;')} />)
  expect(frames()).toHaveLength(1)
  await render(<WidgetFrame html={`${endless}<p>more</p>`} />)
  await expect.element(page.getByRole('button', { name: '运行' })).toBeVisible()
  expect(frames()).toHaveLength(1)
})

test('it can neither fetch anything nor lead its frame elsewhere', async () => {
  // The policy allows images only from data: and blob:, so the load fails, onerror leads the frame
  // away, and the message takes its place.
  const html = `<img src="${location.origin}/secret.png" onerror="location.href = '/elsewhere'">`
  await render(<WidgetFrame html={html} />)
  await expect.element(page.getByText('这条内容暂时无法显示')).toBeVisible()
  expect(frames()).toHaveLength(0)
})

test('in a reply that grows it is drawn as far as it goes, and never as markup', async () => {
  const { rerender, container } = await render(<ReplyBody streaming text="看这个：\n\n<show_wid" />)
  await expect.element(page.getByText('看这个：')).toBeVisible()
  expect(container.textContent).not.toContain('<')
  // The style isn't closed, so finishedMarkup leaves nothing to draw and the waiting line stands
  // in for a frame.
  await rerender(<ReplyBody streaming text="看这个：\n\n<show_widget><style>p { color: red" />)
  await expect.element(page.getByText('正在渲染 widget…')).toBeVisible()
  const html = '<style>p { height: 220px; margin: 0 }</style><p>好</p>'
  await rerender(<ReplyBody text={`看这个：\n\n<show_widget>${html}</show_widget>`} />)
  await expect.poll(height).toBe(220)
  expect(frames()).toHaveLength(1)
})
