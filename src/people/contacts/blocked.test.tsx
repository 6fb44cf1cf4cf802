/*
 * Drives the page of blocked users in a browser against a scripted relay. open() starts the
 * rendering and hands back the unfinished page with the table of replies, so a test awaits the
 * page first and then swaps a reply before its next click.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { BlockedUsersPage } from './BlockedUsersPage.tsx'

// Lists and remarks kept on the phone would otherwise carry over into the next test.
beforeEach(() => clearImAux())

const list = 'GET /app/im/blocks'

function open(replies: Parameters<typeof testRelay>[1]) {
  const relay = testRelay('me', replies)
  const ctl = Object.assign(relay.ctl, { changes: new Changes() }) as unknown as MultiNodeController
  const back = vi.fn()
  return { ...relay, back, page: render(<BlockedUsersPage ctl={ctl} onBack={back} />) }
}

test('who is blocked can be let in again', async () => {
  const { page: opening, replies } = open({
    [list]: { blocks: [{ username: 'zhou' }, { username: 'ming' }] },
    'GET /app/im/remarks': { remarks: [{ username: 'zhou', remark: '周敏' }] },
    'DELETE /app/im/blocks/zhou': 500,
  })
  const page = await opening
  await expect.element(page.getByText('@zhou')).toBeVisible()
  const unblock = page.getByRole('button', { name: '解除拉黑 周敏' })
  await unblock.click()
  await expect.element(page.getByText('HTTP 500')).toBeVisible()
  // The first click met the 500 and left the row in place; the same button succeeds from here on.
  replies['DELETE /app/im/blocks/zhou'] = {}
  // Who moves up under the finger isn't let in by it.
  const next = page.getByRole('button', { name: '解除拉黑 ming' }).element()
  await expect.poll(() => next.ariaDisabled).toBeNull()
  // Watched from before the click, because ming's button may be disabled too briefly for polling
  // to catch it.
  const seen: (string | null)[] = []
  new MutationObserver(() => seen.push(next.ariaDisabled)).observe(next, { attributes: true })
  await unblock.click()
  await expect.poll(() => page.getByText('周敏').query()).toBeNull()
  await expect.poll(() => seen).toContain('true')
  await expect.element(page.getByText('ming')).toBeVisible()
})

test('a list that fails to load can be asked for again', async () => {
  const { page: opening, replies } = open({ [list]: 503 })
  const page = await opening
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 503')
  // Holds the answer back, so that the busy state surely lasts until it has been checked.
  const held = heldReply<object>()
  replies[list] = () => held.reply
  const again = page.getByRole('button', { name: '重试' })
  await again.click()
  await expect.element(again).toHaveAttribute('aria-busy', 'true')
  held.give({ blocks: [] })
  await expect.element(page.getByText('没有拉黑任何人')).toBeVisible()
})
