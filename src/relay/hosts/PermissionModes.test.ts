/*
 * Checks with a mocked command how waitForPermissionModeSave follows the latest save of a host: a
 * failure that a newer save has replaced is passed over, while a failed latest save blocks.
 */
import { expect, test, vi } from 'vitest'
import { PermissionModes } from './PermissionModes.ts'

function begin() {
  const command = vi.fn(async () => {})
  const link = { host: 'mac', changed() {}, cloudTargets: new Map(), command }
  return { command, modes: new PermissionModes(link as never) }
}

test('a message waits for the latest save, though an earlier one has failed', async () => {
  const { command, modes } = begin()
  command.mockRejectedValueOnce(new Error('离线'))
  const first = modes.setPermissionMode()
  const saved = modes.waitForPermissionModeSave('mac')
  // Replaces the first save on record before its failure arrives, so the waiter loops on to this
  // one.
  const second = modes.setPermissionMode()
  await expect(saved).resolves.toBeUndefined()
  expect([(await first).status, (await second).status]).toEqual(['superseded', 'applied'])
})

test('nothing is sent to a computer that didn’t take the latest', async () => {
  const { command, modes } = begin()
  command.mockRejectedValueOnce(new Error('离线'))
  expect(await modes.setPermissionMode()).toMatchObject({ status: 'failed', error: { kind: 'unreachable' } })
  // The rejected promise stays on record until the next save replaces it.
  await expect(modes.waitForPermissionModeSave('mac')).rejects.toThrow('离线')
  await modes.setPermissionMode()
  await expect(modes.waitForPermissionModeSave('mac')).resolves.toBeUndefined()
})
