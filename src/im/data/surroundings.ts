import { storedSession } from '#account/storedSession.ts'
import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { type PeopleNames, peopleNames } from '#people/contacts/names.ts'
import { ingestColleagueAvatars } from '#people/faces/colleagues/AgentAvatarStore.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type Windows, windows } from '#platform/windows.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type OutboxStorage, outboxStorage } from '#shared/outboxStorage.ts'
import type { MessagingController } from './MessagingSignIn.ts'
import { keptFiles, type OutgoingStore } from './send/files/OutgoingFiles.ts'
import { type ImThreadCache, keptThreads } from './threads/ImThreadCache.ts'

/** What the messaging needs beside the relay. */
export interface Surroundings {
  clock: Clock
  /** For what the first drawing needs. */
  keyValue: KeyValueStore
  keptThreads: ImThreadCache
  /** For messages that aren't sent yet, and their files. */
  outbox: OutboxStorage
  keptFiles: OutgoingStore
  windows: Windows
  uploadTransport?: UploadTransport
  /** Takes the faces of AI colleagues from wherever the relay tells them. */
  ingestColleagueAvatars(colleagues: readonly unknown[]): void
  /** Ids of the user's AI colleagues that answer nobody else. */
  personalColleagues(ctl: MessagingController): readonly string[]
  peopleNames(ctl: MessagingController): Pick<PeopleNames, 'fieldsOf' | 'realNamesIn'>
  /** The relay of the sign-in that the phone has stored, known before any can be reached. */
  storedRelay(): string | undefined
  /** Nobody sees the page. */
  isHidden(): boolean
  /** Calls back when somebody may see it again. */
  onSeen(listener: () => void): () => void
  /** Calls back when the app is put away. */
  onPutAway(listener: () => void): () => void
}

export const surroundingsOfPage: Surroundings = {
  clock: systemClock,
  keyValue,
  keptThreads,
  outbox: outboxStorage,
  keptFiles,
  windows,
  ingestColleagueAvatars,
  personalColleagues: (ctl) =>
    rosterFor(ctl as MultiNodeController)
      .snapshot()
      .rows.flatMap(({ id, kind }) => (kind === 'oa' ? id : [])),
  peopleNames: (ctl) =>
    peopleNames(contactsFor(ctl).snapshot(), orgDirectoryFor(ctl as MultiNodeController).snapshot().orgs),
  storedRelay: () => storedSession.url,
  isHidden: () => document.visibilityState === 'hidden',
  onSeen: (listener) => onAppActiveChange((isActive) => isActive && listener()),
  onPutAway: (listener) => onAppActiveChange((isActive) => isActive || listener()),
}
