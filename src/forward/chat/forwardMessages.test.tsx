import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { testRelay } from '#people/testRelay.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ForwardMessagesSheet } from './ForwardMessagesSheet.tsx'

test('messages go out in the order in which they were written', async () => {
  const forwarded: unknown[] = []
  const relay = testRelay('demo', {
    'GET /app/im/conversations': {
      conversations: [{ id: 'd:demo+lin', kind: 'direct', peer: 'lin', lastSeq: 1, unread: 0 }],
    },
    'POST /app/im/forward': (body) => {
      forwarded.push((body as { seq: number }).seq)
      return { ok: true, seq: 1 }
    },
  })
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
    imStatus: 'online',
  })
  const messages = [10, 9].map((seq) => ({
    seq,
    id: `${seq}`,
    sender: 'ming',
    type: 'text',
    body: '',
    at: seq,
  }))
  const onForwarded = vi.fn()
  const page = await render(
    <ForwardMessagesSheet
      ctl={ctl as unknown as MultiNodeController}
      conv="d:demo+ming"
      messages={messages}
      onClose={closeWith(vi.fn())}
      onForwarded={onForwarded}
    />,
  )
  await page.getByRole('checkbox', { name: 'lin' }).first().click()
  await page.getByRole('button', { name: '发送(1)' }).click()
  await vi.waitFor(() => expect(onForwarded).toHaveBeenCalled())
  expect(forwarded).toEqual([9, 10])
})
