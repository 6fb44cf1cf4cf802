import { writeOn } from '#composer/composerText.ts'
import { mentionInDraft } from '#composer/mentions/mentionInDraft.ts'
import { setComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import type { ChatVisit } from '../ChatVisit.ts'

/** Adds to what is being written, with a blank between unless the draft ends in one. */
export function joinedDraft(draft: string, text: string) {
  if (!draft.trim()) return text
  return /\s$/.test(draft) ? draft + text : `${draft} ${text}`
}

/** Whoever talks instead of typing wouldn't see the text. */
function write({ composer }: ChatVisit, text: string) {
  setComposerVoiceMode('im', false)
  composer.write(text)
}

export function appendToDraft(visit: ChatVisit, text: string) {
  write(visit, joinedDraft(visit.composer.snapshot().text, text))
  writeOn(visit.field.current)
}

/** The field takes the focus only once the finger has gone. */
export const mention = (visit: ChatVisit, name: string) =>
  write(visit, mentionInDraft(visit.composer.snapshot().text, name))
