import { expect, test } from 'vitest'
import { readAssistantProfiles } from './assistantProfiles.ts'

test('the last profile of a computer counts, with what can be shown of it', () => {
  const avatar = 'data:image/PNG;base64,AA'
  const profiles = [
    { hostId: 'a', name: 'old' },
    { hostId: 'b', name: '', currentModelLabel: ' ', avatar: 'data:image/svg+xml;base64,AA' },
    { hostId: 'a', name: 'new', currentModelLabel: ' Sage ', avatar },
    { hostId: ' ', name: 'x' },
    { hostId: 'c' },
    null,
  ]
  const read = [
    { hostId: 'a', name: 'new', currentModelLabel: 'Sage', avatar },
    { hostId: 'b', name: '' },
  ]
  expect(readAssistantProfiles({ profiles })).toEqual(read)
  expect(readAssistantProfiles(profiles)).toEqual(read)
  expect(readAssistantProfiles({})).toBeUndefined()
})
