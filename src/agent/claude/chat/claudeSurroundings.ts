import { type ImageDraftStore, imageDraftStore } from '#agent/chat/sending/enclosures/ImageDraftStore.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { type OutboxStorage, outboxStorage } from '#shared/outboxStorage.ts'

/** What a chat takes from the platform; a test drives these itself. */
export interface ClaudeSurroundings {
  clock: Clock
  newId: () => string
  storage: KeyValueStore
  outbox: OutboxStorage
  imageDrafts: Pick<ImageDraftStore, 'load' | 'save'>
  /** Whether the user agrees to the use of AI, asking if need be. */
  consents: () => Promise<boolean>
}

export const appSurroundings: ClaudeSurroundings = {
  clock: systemClock,
  newId: randomId,
  storage: keyValue,
  outbox: outboxStorage,
  imageDrafts: imageDraftStore,
  consents: ensureAiConsent,
}
