import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { PageHeader } from './PageHeader.tsx'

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
  const first = document.createRange()
  first.setStart(heading.firstChild!, 0)
  first.setEnd(heading.firstChild!, 1)
  const letter = first.getBoundingClientRect()
  const room = heading.getBoundingClientRect()
  expect(heading.scrollWidth).toBeGreaterThan(heading.clientWidth)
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
