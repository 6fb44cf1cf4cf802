import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type OutboxStorage, outboxStorage } from '#shared/outboxStorage.ts'
import { type Windows, windows } from './outbox/windows.ts'
import { type KeptFiles, keptFiles } from './send/files/OutgoingFiles.ts'
import { type KeptThreads, keptThreads } from './threads/KeptThreads.ts'

/** What the messaging needs beside the relay. */
export interface Surroundings {
  clock: Clock
  /** For what the first drawing needs. */
  keyValue: KeyValueStore
  keptThreads: KeptThreads
  /** For messages that aren't sent yet, and their files. */
  outbox: OutboxStorage
  keptFiles: KeptFiles
  windows: Windows
  uploadTransport?: UploadTransport
  /** Nobody sees the page. */
  isHidden(): boolean
  /** Calls back when somebody may see it again. */
  onSeen(listener: () => void): () => void
}

export const surroundingsOfPage: Surroundings = {
  clock: systemClock,
  keyValue,
  keptThreads,
  outbox: outboxStorage,
  keptFiles,
  windows,
  isHidden: () => document.visibilityState === 'hidden',
  onSeen: (listener) => onAppActiveChange((isActive) => isActive && listener()),
}
