import { onOnboardingChanged } from '#agent/onboarding/onboarding.ts'
import { type VoiceDraftStorage, voiceDrafts } from '#media/audio/recorder/voiceDrafts.ts'
import { type Roster, rosterFor } from '#people/roster/Roster.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { type Windows, windows } from '#platform/windows.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { type AppEvents, listen } from '#shared/events.ts'
import { type OutboxStorage, outboxStorage } from '#shared/outboxStorage.ts'
import type { SessionMirror } from '../mirror/SessionMirror.ts'
import type { ChatController } from './ConversationBinding.ts'
import type { NextFrame } from './run/RunIntake.ts'
import { type ImageDraftStore, imageDraftStore } from './sending/enclosures/ImageDraftStore.ts'
import { type KeptFiles, keptFiles } from './sending/enclosures/KeptFiles.ts'

/** What a conversation takes from the platform; a test drives these itself. */
export interface ConversationSurroundings {
  clock: Clock
  storage: KeyValueStore
  /** Calls back with the key of what another window has changed there, and what that is now. */
  onStorageChange: (listener: (key: string | undefined, value?: string) => void) => () => void
  windows: Pick<Windows, 'isAwake' | 'own' | 'whenClosed'>
  outbox: OutboxStorage
  imageDrafts: Pick<ImageDraftStore, 'load' | 'save'>
  keptFiles: Pick<KeptFiles, 'load' | 'put' | 'remove'>
  voiceDrafts: Pick<VoiceDraftStorage, 'load' | 'remove' | 'save'>
  /** The phone's own copy of the account's conversations on this computer, when it isn't the usual one. */
  mirror?: SessionMirror
  newId: () => string
  /** Nobody looks: only what was sent or ordered here goes on. */
  isUnseen: boolean
  nextFrame: NextFrame
  /** Whether the user agrees to the use of AI, asking if need be. */
  consents: () => Promise<boolean>
  /** Whether the conversation is still on that computer; only its screen knows of one that moves. */
  isThere: (session: string, host: string) => Promise<boolean>
  /** Calls back when the app comes to the front or leaves it. */
  onAppActive: (listener: (isActive: boolean) => void) => () => void
  /** Calls back when a conversation moves to another computer and what is being written goes with it. */
  onDraftMove: (listener: (move: AppEvents['tovra:oa-route-draft']) => void) => () => void
  /** Calls back when the greeting on a computer stands differently. */
  onOnboardingChanged: typeof onOnboardingChanged
  /** The AI colleagues of whoever is signed in. */
  rosterFor: (ctl: ChatController) => Pick<Roster, 'refreshColleagueList' | 'snapshot' | 'subscribe'>
}

export const appSurroundings: ConversationSurroundings = {
  clock: systemClock,
  storage: keyValue,
  onStorageChange: watchKeyValue,
  windows,
  outbox: outboxStorage,
  imageDrafts: imageDraftStore,
  keptFiles,
  voiceDrafts,
  newId: randomId,
  isUnseen: false,
  nextFrame(action) {
    const frame = requestAnimationFrame(action)
    return () => cancelAnimationFrame(frame)
  },
  consents: ensureAiConsent,
  isThere: async () => true,
  onAppActive: onAppActiveChange,
  onDraftMove: (listener) => listen('tovra:oa-route-draft', listener),
  onOnboardingChanged,
  rosterFor,
}
