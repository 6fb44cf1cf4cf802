import { useSyncExternalStore } from 'react'
import { keyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'

/** Composers that share their mode: those of conversations with an assistant, and those of chats. */
type ComposerKey = 'ai' | 'im'

const composerVoiceModeKey = (composer: ComposerKey) => `tovra.composerVoiceMode.${composer}`

const changes = new Listeners()
/** Chosen while the store refused to keep it. */
const unsaved = new Map<ComposerKey, boolean>()

/** Whether the composer opens for talking instead of typing. */
const readComposerVoiceMode = (composer: ComposerKey) =>
  unsaved.get(composer) ?? keyValue.get(composerVoiceModeKey(composer)) === 'voice'

export function setComposerVoiceMode(composer: ComposerKey, on: boolean) {
  const isSaved = keyValue.set(composerVoiceModeKey(composer), on ? 'voice' : 'keyboard')
  if (isSaved) unsaved.delete(composer)
  else unsaved.set(composer, on)
  changes.tell()
}

/** The mode and its switch, which every composer of that kind on screen follows. */
export function useComposerVoiceMode(composer: ComposerKey): [boolean, (on: boolean) => void] {
  const voiceMode = useSyncExternalStore(changes.add, () => readComposerVoiceMode(composer))
  return [voiceMode, (on) => setComposerVoiceMode(composer, on)]
}
