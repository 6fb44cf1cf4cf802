import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptCacheKey, transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import { emptyMainConversation } from './emptyMainConversation.ts'

test('a new conversation leaves nothing of the old one on the phone, and names its computer', async () => {
  const ctl = new MultiNodeController()
  ctl.account = 'ann'
  ctl.host = 'pc'
  const command = vi.spyOn(ctl, 'command').mockRejectedValue(new Error('该电脑已离线'))
  const id = 'workspace-main'
  const record = { id, messages: [], msgOffset: 0, userTurnsBefore: 0, revision: 3 }
  const key = transcriptCacheKey('ann', 'mac', 'workspace', id)
  transcriptWindowCache.set(key, { record, window: record, shownCount: 0, archiveTotal: 0 })
  const mirror = SessionMirror.forScope(mirrorScope('ann', 'mac', 'workspace'))
  await mirror.writeSession(record)
  expect(await mirror.readSession(id)).toMatchObject({ id })

  emptyMainConversation(ctl, 'mac')
  await settled()
  expect(transcriptWindowCache.get(key)).toBeUndefined()
  expect(await mirror.readSession(id)).toBeUndefined()
  expect(command.mock.calls).toEqual([['sessions.delete', { world: 'workspace', id }, undefined, 'mac']])
})
