/*
 * Tests in a real browser, by measured positions, what stays in sight when a page header is too
 * narrow. Long titles must keep their first letter, and a row of views must keep the current one.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { PageHeader } from './PageHeader.tsx'
import { ViewSwitcher } from './ViewSwitcher.tsx'

test.each([
  ['Latin', 'Quarterly planning and budget alignment committee'],
  ['Arabic', 'مجموعة الأصدقاء المقربين في المدينة القديمة والجديدة معاً'],
])('a name in %s letters that is too long keeps its beginning in sight', async (_, name) => {
  const screen = await render(
    <div style={{ width: 200 }}>
      <PageHeader title={name} />
    </div>,
  )
  const heading = screen.getByRole('heading').element()
  // A range around the first character gives the box of that letter alone. It needs the heading's
  // first child to be the text itself.
  const first = document.createRange()
  first.setStart(heading.firstChild!, 0)
  first.setEnd(heading.firstChild!, 1)
  const letter = first.getBoundingClientRect()
  const room = heading.getBoundingClientRect()
  // Makes sure that the name really overflows; if it fitted, the checks below would prove nothing.
  expect(heading.scrollWidth).toBeGreaterThan(heading.clientWidth)
  // Both edges are checked, since Arabic begins at the right. The one pixel allows for rounding.
  expect(letter.left).toBeGreaterThanOrEqual(room.left - 1)
  expect(letter.right).toBeLessThanOrEqual(room.right + 1)
})

test('a title that is put together keeps its order, whatever name is in it', async () => {
  const title = (
    <>
      <i>1</i> <b>أحمد</b>
    </>
  )
  const { container } = await render(<PageHeader title={title} />)
  const leftOf = (part: string) => container.querySelector(part)!.getBoundingClientRect().left
  expect(leftOf('i')).toBeLessThan(leftOf('b'))
})

test('where there is no room for all views, the current one is in sight', async () => {
  const views = ['Chats', 'Contacts', 'Moments'].map((id) => ({ id, label: id }))
  const header = (current: string) => (
    <div style={{ width: 240 }}>
      <PageHeader
        large
        views={<ViewSwitcher label="Chat" views={views} current={current} onChange={() => {}} />}
      />
    </div>
  )
  const screen = await render(header('Chats'))
  // Goes to the last view and back to the first, so the strip has to move both ways. Rendering
  // again keeps the switcher mounted, which tests its reaction to a new `current`.
  for (const name of ['Moments', 'Chats']) {
    await screen.rerender(header(name))
    const room = screen.getByRole('navigation').element().getBoundingClientRect()
    const view = screen.getByRole('button', { name }).element().getBoundingClientRect()
    expect(view.left).toBeGreaterThanOrEqual(room.left - 1)
    expect(view.right).toBeLessThanOrEqual(room.right + 1)
  }
})
