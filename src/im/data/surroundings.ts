import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type KeptThreads, keptThreads } from './threads/KeptThreads.ts'

/** What the messaging needs beside the relay. */
export interface Surroundings {
  clock: Clock
  /** For what the first drawing needs. */
  keyValue: KeyValueStore
  keptThreads: KeptThreads
  /** Nobody sees the page. */
  isHidden(): boolean
  /** Calls back when somebody may see it again. */
  onSeen(listener: () => void): () => void
}

export const surroundingsOfPage: Surroundings = {
  clock: systemClock,
  keyValue,
  keptThreads,
  isHidden: () => document.visibilityState === 'hidden',
  onSeen: (listener) => onAppActiveChange((isActive) => isActive && listener()),
}
