/*
 * Renders MetaLine for a pile of three pictures, with stubs for sending, and checks on which of
 * them its buttons act. Sending again concerns every failed picture, deleting only the one that
 * lies on top.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import { type Im, ImContext } from '../../Im.ts'
import { ChatContext } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { MetaLine } from './MetaLine.tsx'

test('of a pile those are sent again that have failed, and the one that shows is deleted', async () => {
  // A picture with a local state gets seq 0, one without it seq 1. So "a" counts as sent, and "b"
  // and "c" as failed.
  const picture = (id: string, local?: ImMessage['local']): ImMessage => ({
    ...{ id, seq: local ? 0 : 1, sender: 'ann', type: 'file', at: 1 },
    body: `{"fileId":"${id}","name":"${id}.png"}`,
    ...(local && { local }),
  })
  const stack = [picture('a'), picture('b', 'failed'), picture('c', 'failed')]
  const openChat = { snapshot: () => ({ conv: '' }) }
  const sending = { discardLocalMessage: vi.fn(), retryFailedMessage: vi.fn() }
  const thread = { snapshot: () => ({ rows: stack }) }
  // A small store in place of the real deck: leaf moves the top as paging through the pile would.
  const deck = new (class extends Store<{ top: number }> {
    leaf = (top: number) => this.change({ top })
  })({ top: 0 })
  const page = await render(
    <ImContext value={{ messaging: { openChat, sending } } as unknown as Im}>
      <ChatContext value={{ thread } as unknown as ChatVisit}>
        <MetaLine message={stack[0]!} pile={{ stack, deck: deck as never }} isOwn isSelecting={false} />
      </ChatContext>
    </ImContext>,
  )
  // A locator searches anew at each use, so it can be made before the button exists.
  const remove = page.getByRole('button', { name: '删除这条' })
  await page.getByRole('button', { name: '发送失败,点击重发' }).click()
  await expect.poll(() => sending.retryFailedMessage.mock.calls.map(([{ id }]) => id)).toEqual(['b', 'c'])
  await expect.element(remove).not.toBeInTheDocument()
  // While "a" is on top there is nothing to delete. Top 5 lies beyond a pile of three, and the
  // deletion must still land on index 2, which is "c".
  deck.leaf(5)
  await new Promise((resolve) => setTimeout(resolve, 600))
  await remove.click()
  expect(sending.discardLocalMessage.mock.calls).toEqual([['', stack[2]]])
})
