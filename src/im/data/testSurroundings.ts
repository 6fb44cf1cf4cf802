import { peopleNames } from '#people/contacts/names.ts'
import type { Clock } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { createOutboxStorage } from '#shared/outboxStorage.ts'
import { TestWindow } from './outbox/testWindow.ts'
import { memoryFiles, sendWithFetch } from './send/files/testFiles.ts'
import type { Surroundings } from './surroundings.ts'
import { memoryThreads } from './threads/testConversation.ts'

/** What stays of a phone when its app starts anew. */
export const memoryPhone = () => ({
  keyValue: memoryKeyValue(),
  keptThreads: memoryThreads(),
  outbox: createOutboxStorage(memoryKeyValue()),
  keptFiles: memoryFiles(),
})

/** One start of the app, on a phone of its own unless one is given. */
export const testSurroundings = (clock: Clock, phone: Partial<Surroundings> = {}): Surroundings => ({
  ...memoryPhone(),
  clock,
  windows: new TestWindow(),
  uploadTransport: sendWithFetch,
  ingestColleagueAvatars: () => {},
  personalColleagues: () => [],
  peopleNames: () => peopleNames({ bots: [], nicknames: new Map(), remarks: new Map() }, []),
  storedRelay: () => undefined,
  isHidden: () => false,
  onSeen: () => () => {},
  onPutAway: () => () => {},
  ...phone,
})
