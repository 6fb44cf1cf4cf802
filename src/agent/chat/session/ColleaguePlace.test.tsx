/*
 * Checks when ColleaguePlace calls a colleague moved or gone, by changing the roster that a test
 * relay answers with and refreshing it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { rosterFor } from '#people/roster/Roster.ts'
import { testRelay } from '#relay/testRelay.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { ColleaguePlace } from './ColleaguePlace.ts'

const list = 'GET /app/colleagues'
const mia = { id: 'mia', name: '小满', title: '', hostId: 'pc', sessionId: 's1' }
const migration = { id: 'm', state: 'committed', sourceHostId: 'pc', targetHostId: 'mac', sessionId: 's1' }
let users = 0
let relay: ReturnType<typeof testRelay>

beforeEach(() => {
  // The counter gives each test a user of its own.
  relay = testRelay(`user-${++users}`, { [list]: { colleagues: [mia] } })
})

/** The conversation on the first computer. */
async function open(colleagueId = 'mia') {
  // Holds just the four fields that ColleaguePlace reads, hence the cast.
  const binding = { ctl: relay.ctl, host: 'pc', id: 's1', world: 'code' } as unknown as ConversationBinding
  const transcript = new TranscriptStore('s1')
  const place = new ColleaguePlace(binding, transcript, rosterFor)
  const close = place.start()
  // Starts before the transcript names a colleague, so the window applied next has to reach it
  // through the subscription.
  transcript.applyTranscriptWindow({ id: 's1', messages: [], colleagueId }, transcript.windows.next())
  const told = async (...colleagues: object[]) => {
    relay.replies[list] = { colleagues }
    await rosterFor(relay.ctl as never).refreshColleagueList()
    return place.snapshot().moved?.hostId
  }
  // Waits for the first request of the list, so that it can't mix with the replies a test sets
  // later.
  await vi.waitFor(() => expect(relay.count(list)).toBe(1))
  return { place, told, close }
}

test('a colleague has moved once its row names another computer, unless it is on its way there', async () => {
  const { place, told, close } = await open()
  expect(await told(mia)).toBeUndefined()
  expect(await told({ ...mia, migration: { ...migration, state: 'prepared' } })).toBeUndefined()
  expect(
    await told({ ...mia, hostId: 'mac', migration: { ...migration, state: 'prepared' } }),
  ).toBeUndefined()
  expect(await place.hasMoved()).toBe(false)
  expect(await told({ ...mia, hostId: 'mac', kind: 'oa' })).toBeUndefined()
  expect(await told({ ...mia, hostId: 'mac', migration })).toBe('mac')
  relay.replies[list] = 500
  await rosterFor(relay.ctl as never).refreshColleagueList()
  // A failed refresh must not bring the colleague back; the last known row still counts.
  expect(place.snapshot().moved?.hostId).toBe('mac')
  expect(await told(mia)).toBeUndefined()
  // The relay forgets the move after a while, which a phone may have slept through.
  expect(await told({ ...mia, hostId: 'mac' })).toBe('mac')
  close()
  expect(place.snapshot().id).toBeUndefined()
  // Closing clears the id, but hasMoved looks the row up by session and still finds it.
  expect(await place.hasMoved()).toBe(true)
})

test('a colleague is gone only when the relay says so', async () => {
  const { place } = await open()
  expect(await place.isGone()).toBe(false)
  // The colleague still exists but works in s2, so nobody is left in this conversation.
  relay.replies[list] = { colleagues: [{ ...mia, sessionId: 's2' }] }
  expect(await place.isGone()).toBe(true)
  relay.replies[list] = 500
  // A failed request proves nothing, so the answer is no.
  expect(await place.isGone()).toBe(false)
})
