/*
 * Drives the attachment row, its sheet and the picture viewer together in a browser, finding
 * things by role and accessible name as a screen reader would. Most tests go through a small
 * stateful wrapper that plays the composer; those that need exact successive lists rerender the
 * shelf with fixed items instead. Announcements are spied on, so their wording and number can be
 * checked.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { announce } from '#ui/announce.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { AttachmentShelf } from './AttachmentShelf.tsx'
import type { AttachmentTileItem } from './attachmentTiles.ts'

// A spy keeps the real function running and only records its calls.
vi.mock('#ui/announce.ts', { spy: true })

const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
/**
 * The name doubles as the key, so names must differ within one list.
 */
const file = (name: string): AttachmentTileItem => ({ key: name, kind: 'file', name })
const files = (count: number) => Array.from({ length: count }, (_, at) => file(`${at}.pdf`))

function Shelf({ start, busy }: { start: AttachmentTileItem[]; busy?: boolean }) {
  const [items, setItems] = useState(start)
  return (
    <AttachmentShelf
      items={items}
      busy={busy}
      onRemove={({ key }) => setItems(items.filter((item) => item.key !== key))}
      onClear={() => setItems([])}
      onAdd={() => setItems([...items, file('added.pdf')])}
    />
  )
}

// The pattern counts only the faces of tiles, as the remove buttons have a label of their own. Six
// items give 4 tiles because the button for the rest takes the fifth place.
test.each([
  [5, 5, false],
  [6, 4, true],
])('%d attachments: %d tiles, and one for the others: %s', async (count, tiles, more) => {
  const screen = await render(<Shelf start={files(count)} />)
  expect(screen.getByRole('button', { name: /\.pdf$/ }).elements()).toHaveLength(tiles)
  expect(screen.getByRole('button', { name: '查看更多' }).elements()).toHaveLength(more ? 1 : 0)
})

test('who doesn’t see the row hears that what was added has yet to be sent, but not of what lay there before', async () => {
  const nothing = () => {}
  const shelf = (count: number) => (
    <AttachmentShelf items={files(count)} onRemove={nothing} onClear={nothing} onAdd={nothing} />
  )
  // The last check compares the whole list of calls, so calls from earlier tests have to go first.
  vi.mocked(announce).mockClear()
  // The first count is only remembered, and going down to 1 says nothing. Going up to 2 starts a
  // delayed message, which the change to 3 replaces before it is due, so one message with 3
  // remains.
  const screen = await render(shelf(2))
  await screen.rerender(shelf(1))
  await screen.rerender(shelf(2))
  await screen.rerender(shelf(3))
  await expect.poll(() => vi.mocked(announce).mock.calls).toEqual([['待发送附件：3']])
})

test('a photo that can’t be drawn says so', async () => {
  const broken = { key: 'a', kind: 'image', name: 'a.jpg', thumb: 'data:image/jpeg;base64,AAAA' } as const
  const screen = await render(<Shelf start={[broken]} />)
  await expect.element(screen.getByText('读不出')).toBeVisible()
  // The picture that failed is taken out, not just covered by the words.
  expect(screen.container.querySelector('img')).toBeNull()
})

test('clearing takes two taps, and closing in between forgets the first', async () => {
  const screen = await render(<Shelf start={files(6)} />)
  const more = screen.getByRole('button', { name: '查看更多' })
  await more.click()
  await screen.getByRole('button', { name: '清空', exact: true }).click()
  expect(dispatchBack()).toBe(true)
  await more.click()
  // Without `exact` this would also match the armed button, whose label contains the same word,
  // and the test could not tell that closing had disarmed it.
  await screen.getByRole('button', { name: '清空', exact: true }).click()
  // The sixth file has no tile in the row, so seeing it in the sheet proves that this tap has
  // cleared nothing yet.
  await expect.element(screen.getByRole('dialog').getByText('5.pdf')).toBeVisible()
  expect(announce).toHaveBeenLastCalledWith('再点一次清空')
  await screen.getByRole('button', { name: '再点一次清空' }).click()
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  // An empty row renders nothing, so no button is left.
  expect(screen.getByRole('button').elements()).toEqual([])
})

test('the sheet goes with what was in it, and doesn’t come back with something new', async () => {
  const nothing = () => {}
  const shelf = (items: AttachmentTileItem[]) => (
    <AttachmentShelf items={items} onRemove={nothing} onClear={nothing} onAdd={nothing} />
  )
  const screen = await render(shelf(files(6)))
  await screen.getByRole('button', { name: '查看更多' }).click()
  await screen.rerender(shelf([]))
  // Waiting here lets the shelf close the sheet for good before new items arrive; otherwise the
  // last check could pass or fail by timing.
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  await screen.rerender(shelf(files(1)))
  expect(screen.getByRole('dialog').elements()).toEqual([])
})

test('a picture opens on the whole screen, anything else in the list', async () => {
  const picture: AttachmentTileItem = { key: 'p', kind: 'image', thumb: pixel }
  const screen = await render(<Shelf start={[picture, file('a.pdf')]} />)
  await screen.getByRole('button', { name: 'a.pdf' }).click()
  await screen.getByRole('radio', { name: '列表' }).click()
  // The picture has no name, so its row reads the fallback for the name and then its kind, which
  // are the same word.
  await screen.getByRole('dialog').getByRole('button', { name: '图片 图片' }).click()
  await expect.element(screen.getByRole('dialog', { name: '预览' })).toBeVisible()
  dispatchBack()
  // One step back leaves no dialog at all, since the sheet was closed when the picture opened.
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
})

test('whoever doesn’t see an attachment hears that it has failed, and which one a button takes out', async () => {
  const screen = await render(<Shelf start={[file('a.pdf'), { ...file('b.pdf'), error: true }]} />)
  // Remove buttons share one label, so the last is taken, which belongs to the second file; the
  // description tells them apart.
  const last = (name: string) => expect.element(screen.getByRole('button', { name }).last())
  await last('b.pdf').toHaveAccessibleDescription('失败')
  await last('移除').toHaveAccessibleDescription('b.pdf')
  await screen.getByRole('button', { name: 'a.pdf' }).click()
  await screen.getByRole('radio', { name: '列表' }).click()
  await last('移除').toHaveAccessibleDescription('b.pdf')
})

test('while it is being sent nothing is added or taken out', async () => {
  const screen = await render(<Shelf start={files(6)} busy />)
  await screen.getByRole('button', { name: '查看更多' }).click()
  for (const name of ['继续添加', '清空'])
    await expect.element(screen.getByRole('button', { name, exact: true })).toBeDisabled()
  // Covers the row and the open sheet at once.
  expect(screen.getByRole('button', { name: '移除' }).elements()).toEqual([])
})
