/*
 * Runs useLibraries in a real browser page, through a tiny component that prints the names it
 * returns. The controller's command is replaced in each test, so the test decides when and how a
 * computer answers. One test covers a reply that arrives after the host has changed, the other a
 * failed read that is repeated later.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply } from '#relay/testRelay.ts'
import { bringLineBack } from '#ui/testLineBack.ts'
import { useLibraries } from './useLibraries.ts'

/**
 * Keeps two states apart on the page: '…' while rows is undefined, and nothing at all for an empty
 * list, which is also what a failed first read leaves.
 */
const Names = ({ ctl, host }: { ctl: MultiNodeController; host: string }) =>
  useLibraries(ctl, host, true, true).rows?.map(({ name }) => name) ?? '…'

test('a computer that answers late takes nothing away from the one that was chosen since', async () => {
  const late = heldReply<object>()
  const ctl = {
    ...testReach().ctl,
    hosts: ['mac', 'pc'].map((device) => ({ device, name: device, online: true })),
    moduleHosts: [],
    // Only the host decides the answer here: 'mac' waits for late.give, any other host answers at
    // once.
    command: async (_: string, __: object, ___?: number, host?: string) =>
      host === 'mac' ? late.reply : { libraries: [{ id: 'a', name: '手册' }] },
  } as unknown as MultiNodeController
  const { rerender } = await render(<Names ctl={ctl} host="mac" />)
  await rerender(<Names ctl={ctl} host="pc" />)
  await expect.element(page.getByText('手册')).toBeVisible()
  // If this empty list were accepted, it would wipe the name that 'pc' has already delivered.
  late.give({ libraries: [] })
  // Gives React a few frames to draw a wrongly accepted reply; without the wait the last check
  // could pass too early.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  await expect.element(page.getByText('手册')).toBeVisible()
})

test('a computer that gave no answer is asked again once the line is back', async () => {
  let isDown = true
  const ctl = {
    ...testReach().ctl,
    hosts: [{ device: 'mac', name: 'mac', online: true }],
    moduleHosts: [],
    async command() {
      if (isDown) throw new Error('电脑端无响应')
      return { libraries: [{ id: 'a', name: '手册' }] }
    },
  } as unknown as MultiNodeController
  await render(<Names ctl={ctl} host="mac" />)
  // The dots go once the failure is stored as empty rows with an error. Retrying depends on that
  // error, so the line must not come back before this point.
  await expect.element(page.getByText('…')).not.toBeInTheDocument()
  isDown = false
  bringLineBack()
  await expect.element(page.getByText('手册')).toBeVisible()
})
