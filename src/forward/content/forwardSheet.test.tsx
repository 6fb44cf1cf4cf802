/*
 * Cancels a forward to three people while the second is being served, and reads what the sheet
 * then says. The fake relay notes each message in sent and holds back its third answer, which
 * fixes the moment of the cancel.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ForwardSheet } from './ForwardSheet.tsx'

test('whoever cancels hears who has got it, and who a part of it', async () => {
  const names = ['lin', 'zhou', 'chen']
  const sent: string[] = []
  const { reply, give } = heldReply<object>()
  const relay = testRelay('demo', {
    'GET /app/im/conversations': {
      conversations: names.map((peer) => ({
        id: `d:demo+${peer}`,
        kind: 'direct',
        peer,
        lastSeq: 1,
        unread: 0,
      })),
    },
    'POST /app/im/send': (body) => {
      const { body: text, to } = body as { body: string; to: string }
      sent.push(`${to} ${text}`)
      // The message is noted before the count, so the first two are answered at once and the third
      // waits for give.
      return sent.length < 3 ? { ok: true, seq: 1 } : reply
    },
  })
  const ctl = Object.assign(relay.ctl, {
    changes: new Changes(),
    hosts: [],
    colleagues: [],
    imStatus: 'online',
  })
  const page = await render(
    <ForwardSheet
      ctl={ctl as unknown as MultiNodeController}
      payload={{ origin: '助理', text: '方案' }}
      onClose={closeWith(() => void page.unmount())}
    />,
  )
  for (const name of names) await page.getByRole('checkbox', { name }).first().click()
  await page.getByPlaceholder('给这条加句话(选填)').fill('看看')
  await page.getByRole('button', { name: '发送(3)' }).click()
  // Lin has the text and the note, Zhou's text is on its way, and Chen's turn hasn't come.
  await vi.waitFor(() => expect(sent).toEqual(['lin 方案', 'lin 看看', 'zhou 方案']))
  await page.getByRole('button', { name: '取消', exact: true }).click()
  // The message under way still succeeds after the cancel, so Zhou counts with one part while his
  // note stays unsent.
  give({ ok: true, seq: 1 })
  await vi.waitFor(() =>
    expect(document.body).toHaveTextContent('转发失败：已取消；已转发给 1 个；zhou 已收到 1 条'),
  )
  expect(sent).toHaveLength(3)
})
