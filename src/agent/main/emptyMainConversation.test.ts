/*
 * Tests the restart of the main conversation with the controller's commands and reachability
 * mocked and the mirror kept in a fake IndexedDB. `phone` puts one old message into both the
 * transcript cache and the mirror; the tests then compare what `reopen` saw, what is left in both
 * places and which commands went out.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { said } from '../chat/testComputer.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptCacheKey, transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import { emptyMainConversation } from './emptyMainConversation.ts'

const id = 'workspace-main'
const key = transcriptCacheKey('ann', 'mac', 'workspace', id)
const mirror = SessionMirror.forScope(mirrorScope('ann', 'mac', 'workspace'))

async function phone({ online = true } = {}) {
  const ctl = new MultiNodeController()
  vi.spyOn(ctl, 'reachOf').mockReturnValue(online ? 'there' : 'away')
  ctl.account = 'ann'
  // Differs from the `mac` that the tests empty, so the expected commands must name their computer
  // themselves.
  ctl.host = 'pc'
  const record = { id, messages: [said('m1', 'old')], msgOffset: 0, userTurnsBefore: 0, revision: 3 }
  transcriptWindowCache.set(key, { record, window: record, shownCount: 1, archiveTotal: 0 })
  await mirror.writeSession(record)
  const shown: (number | undefined)[] = []
  // Notes how many messages the cache holds at the moment of the call: `[0]` proves that the empty
  // window was in place before the screen reopened.
  const reopen = () => shown.push(transcriptWindowCache.get(key)?.window.messages.length)
  return { ctl, shown, reopen, command: vi.spyOn(ctl, 'command') }
}

test('a new conversation is empty at once and leaves nothing of the old one on the phone', async () => {
  const { ctl, shown, reopen, command } = await phone()
  const ask = (id: string, sessionId: string) => ({ id, sessionId, revision: 2, state: 'interrupted' })
  // Only the first belongs to the emptied conversation, so only that one may be answered.
  const items = [ask('own', id), ask('other', 'b')]
  command.mockImplementation(async (method) => (method === 'attention.list' ? { items } : null))
  await emptyMainConversation(ctl, 'mac', reopen)
  // The notices and the mirror are cleared without being awaited by the function, so the test
  // waits for them here.
  await settled()
  expect(shown).toEqual([0])
  expect(await mirror.readSession(id)).toBeUndefined()
  expect(command.mock.calls.filter(([method]) => method !== 'attention.list')).toEqual([
    ['sessions.delete', { world: 'workspace', id }, undefined, 'mac'],
    ['attention.answer', { id: 'own', revision: 2 }, undefined, 'mac'],
  ])
})

test('the old one is there again when the computer doesn’t set it aside', async () => {
  const { ctl, shown, reopen, command } = await phone()
  command.mockRejectedValue(new Error('busy'))
  await expect(emptyMainConversation(ctl, 'mac', reopen)).rejects.toThrow('busy')
  expect(shown).toEqual([0])
  // The empty window is removed, not replaced by the old one; the old messages are still in the
  // mirror.
  expect(transcriptWindowCache.get(key)).toBeUndefined()
  expect(await mirror.readSession(id)).toMatchObject({ id })
})

test('while the computer is away it stays as it is', async () => {
  const { ctl, shown, reopen, command } = await phone({ online: false })
  // The reach is checked before the cache is touched, hence neither a reopening nor a command.
  await expect(emptyMainConversation(ctl, 'mac', reopen)).rejects.toThrow('离线')
  expect(shown).toEqual([])
  expect(command).not.toHaveBeenCalled()
})
