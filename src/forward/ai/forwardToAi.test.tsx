/*
 * Renders the sheet in a browser against a test relay and checks two things: that a finished
 * forward leaves no ledger entry in localStorage even when the page is hidden, and that the path
 * in a group message is kept or removed depending on whose AI wrote it. The controller is the
 * relay's own, with the few fields added that the sheet's data needs.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ForwardToAiSheet } from './ForwardToAiSheet.tsx'

test('an AI that got a message while the phone was put away isn’t named as one that may have missed it', async () => {
  localStorage.clear()
  // Consent counts as given, so that the send goes on without asking.
  vi.spyOn(aiConsentStore, 'ensure').mockResolvedValue(undefined as never)
  const relay = testRelay('demo', {
    'GET /app/im/conversations': { conversations: [] },
    'GET /app/colleagues': { colleagues: [{ id: 'c1', name: '小满', hostId: 'desk' }] },
    'POST /app/im/colleague-private/send': { ok: true, seq: 1 },
  })
  // No hosts are known, so the colleague's computer is labelled with its ID, "desk", and its
  // online state stays unknown, as the description below expects.
  const more = { changes: new Changes(), hosts: [], colleagues: [], imStatus: 'online' }
  const close = vi.fn()
  const page = await render(
    <ForwardToAiSheet
      ctl={Object.assign(relay.ctl, more) as unknown as MultiNodeController}
      conv="d:demo+lin"
      message={{ seq: 1, id: '1', sender: 'lin', type: 'text', body: '七点见', at: 1 }}
      onClose={closeWith(close)}
    />,
  )
  const recipient = page.getByRole('checkbox', { name: /小满/ })
  await expect.element(recipient).toHaveAccessibleDescription('desk · 状态未知')
  await recipient.click()
  // Set before the click, so that the whole send runs while the page counts as hidden.
  const sight = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  onTestFinished(() => sight.mockRestore())
  await page.getByRole('button', { name: '确认转发' }).click()
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  // An entry left here would have the recipient named later as one who may have missed the
  // message.
  expect(Object.keys(localStorage).filter((key) => key.startsWith('tovra.forwarding.'))).toEqual([])
})

// The roster holds only c1. A message by c2 therefore loses its path, while one by c1 keeps it.
test.each([
  ['somebody else’s AI', 'c2', '好了：周报.md'],
  ['one of the user’s own', 'c1', '好了：[周报.md](/Users/demo/周报.md)'],
])('what %s has written in a group is handed on', async (_, agentId, given) => {
  const relay = testRelay('demo', {
    'GET /app/im/conversations': { conversations: [] },
    'GET /app/colleagues': { colleagues: [{ id: 'c1', name: '小满', hostId: 'desk' }] },
  })
  const more = { changes: new Changes(), hosts: [], colleagues: [], imStatus: 'online' }
  const body = '好了：[周报.md](/Users/demo/周报.md)'
  const page = await render(
    <ForwardToAiSheet
      ctl={Object.assign(relay.ctl, more) as unknown as MultiNodeController}
      conv="g:1"
      message={{
        seq: 1,
        id: '1',
        sender: `agent:${agentId}`,
        agent: true,
        agentId,
        type: 'text',
        body,
        at: 1,
      }}
      onClose={closeWith(() => {})}
    />,
  )
  // Waits for the roster first: until it has loaded, no AI counts as the user's own, and the
  // shortened text would show in both cases.
  await expect.element(page.getByRole('checkbox', { name: /小满/ })).toBeVisible()
  await expect.element(page.getByText(given, { exact: true })).toBeVisible()
})
