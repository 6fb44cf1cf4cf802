/*
 * Covers how profiles are read from a reply, which events count as news about an assistant, and
 * how both work together in the store: an event makes it ask again and show the new name.
 */
import { expect, test, vi } from 'vitest'
import { testRelay } from '#relay/testRelay.ts'
import { isAssistantProfileEvent, parseAssistantProfiles } from './assistantProfiles.ts'
import { assistantProfilesFor } from './KnownAssistants.ts'

test('the last profile of a computer counts, with what can be shown of it', () => {
  // The capitals show that the picture type is matched in any case.
  const avatar = 'data:image/PNG;base64,AA'
  const profiles = [
    { hostId: 'a', name: 'old' },
    { hostId: 'b', name: '', currentModelLabel: ' ', avatar: 'data:image/svg+xml;base64,AA' },
    { hostId: 'a', name: 'new', currentModelLabel: ' Sage ', avatar },
    { hostId: ' ', name: 'x' },
    { hostId: 'c' },
    null,
  ]
  // The later 'a' replaces the earlier one but keeps its place in front of 'b', as a Map does. An
  // empty name is kept, while the blank model label and the SVG picture are dropped. A blank
  // hostId, a missing name and null lose the whole row.
  const read = [
    { hostId: 'a', name: 'new', currentModelLabel: 'Sage', avatar },
    { hostId: 'b', name: '' },
  ]
  expect(parseAssistantProfiles({ profiles })).toEqual(read)
  expect(parseAssistantProfiles(profiles)).toEqual(read)
  // Undefined and not an empty list, so the store can keep what it has.
  expect(parseAssistantProfiles({})).toBeUndefined()
})

// The last case carries the marks of an assistant but the wrong event, so it doesn't count.
test.each([
  [{ event: 'assistant-profile' }, true],
  [{ event: 'avatar', username: 'agent:assistant:pc' }, true],
  [{ event: 'avatar', hostId: 'pc', kind: 'assistant' }, true],
  [{ event: 'avatar', username: 'lin' }, false],
  [{ event: 'nickname', hostId: 'pc', assistant: true }, false],
])('%j is about an assistant: %s', (event, isAbout) => expect(isAssistantProfileEvent(event)).toBe(isAbout))

test('an assistant that gets another name on its computer has it here at once', async () => {
  const list = 'GET /app/im/assistant-private/profiles'
  const relay = testRelay('demo', { [list]: { profiles: [{ hostId: 'pc', name: '小满' }] } })
  const assistants = assistantProfilesFor(relay.ctl)
  const name = () => assistants.snapshot().byHost.get('pc')?.name
  const stop = assistants.subscribe(() => {})
  await vi.waitFor(() => expect(name()).toBe('小满'))
  // The changed reply alone does nothing; the store asks again because of the event that follows.
  relay.replies[list] = { profiles: [{ hostId: 'pc', name: '立夏' }] }
  relay.tellIm({ event: 'assistant-profile' })
  await vi.waitFor(() => expect(name()).toBe('立夏'))
  stop()
})
