/*
 * Checks in a browser what the entry, the badge and the banner show for a given inbox. The tests
 * put a count or entries into the context through `withInbox`, then look the result up by role or
 * text, and some rerender to see it change. One `open` mock serves as the inbox's own in all of
 * them, so its calls can add up from one test to the next.
 */
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AttentionBadge } from './AttentionBadge.tsx'
import { AttentionEntry } from './AttentionEntry.tsx'
import { AttentionInboxContext } from './attentionInbox.ts'
import { ElsewhereAttentionBanner } from './ElsewhereAttentionBanner.tsx'

const open = vi.fn()
/**
 * The padded label has to come out as plain 'Trip' in the banner. `others` is spread last, so it
 * overrides single fields.
 */
const ask = (sessionId: string, others = {}) => ({
  host: 'mac',
  item: { sessionId, state: 'pending', world: 'workspace', kind: 'permission', label: ' Trip ', ...others },
})

const withInbox = (children: ReactNode, count = 0, entries: ReturnType<typeof ask>[] = []) =>
  render(<AttentionInboxContext value={{ count, entries, open }}>{children}</AttentionInboxContext>)

test('the way to the inbox shows how much waits', async () => {
  const screen = await withInbox(<AttentionEntry />, 120)
  const button = screen.getByRole('button', { name: '待处理，120 项' })
  await expect.element(button).toHaveTextContent('待处理99+')
  await button.click()
  expect(open).toHaveBeenCalledOnce()
})

test('in English the count takes the place of the word', async () => {
  const entry = (
    <div lang="en">
      <AttentionEntry />
    </div>
  )
  const screen = await withInbox(entry)
  await expect.element(screen.getByText('待处理')).toBeVisible()
  // A rerender replaces the whole tree, so the provider has to be given again; without it the
  // entry would find no inbox.
  await screen.rerender(
    <AttentionInboxContext value={{ count: 2, entries: [], open }}>{entry}</AttentionInboxContext>,
  )
  await expect.element(screen.getByText('待处理')).not.toBeVisible()
  await expect.element(screen.getByText('2', { exact: true })).toBeVisible()
})

test('the badge counts both kinds, and is a dot for mere news', async () => {
  const screen = await withInbox(<AttentionBadge otherCount={3} />, 2)
  await expect.element(screen.getByRole('img', { name: '待处理 2 项，组织待办 3 项' })).toHaveTextContent('5')
  // Without a provider the context is undefined, so only `news` can bring up the badge.
  await screen.rerender(<AttentionBadge news="有新进展" />)
  await expect.element(screen.getByRole('img', { name: '有新进展' })).toBeVisible()
  await screen.rerender(<AttentionBadge />)
  await expect.element(screen.getByRole('img')).not.toBeInTheDocument()
})

test('the banner leads to the one conversation that waits', async () => {
  const openSession = vi.fn()
  const banner = <ElsewhereAttentionBanner host="mac" sessionId="here" onOpenSession={openSession} />
  // None of these may count. What remains is two requests of one conversation, 'there', so the
  // button opens that directly.
  const others = [
    ask('here'),
    ask('wsphone-1'),
    ask('done', { state: 'done' }),
    ask('code', { world: 'code' }),
  ]
  const screen = await withInbox(banner, 0, [...others, ask('there'), ask('there', { kind: 'question' })])
  await expect.element(screen.getByRole('status')).toHaveTextContent('Trip · 需要你回答')
  await screen.getByRole('button', { name: '去看看' }).click()
  expect(openSession).toHaveBeenCalledWith({ id: 'there', label: 'Trip' })
})

test('with several the banner leads to the inbox, and without any there is none', async () => {
  const banner = <ElsewhereAttentionBanner host="mac" sessionId="here" onOpenSession={vi.fn()} />
  const screen = await withInbox(banner, 0, [ask('a'), ask('b'), ask('b')])
  await expect.element(screen.getByRole('status')).toHaveTextContent('2 段对话，共 3 项')
  // The first test has clicked its way to this mock already, and `toHaveBeenCalledOnce` would
  // count that call too.
  open.mockClear()
  await screen.getByRole('button', { name: '去看看' }).click()
  expect(open).toHaveBeenCalledOnce()
  await screen.rerender(banner)
  await expect.element(screen.getByRole('status')).not.toBeInTheDocument()
})
