import { stripMailCredentialMarkers } from '../mail/credentialRedaction.ts'
import { stripTranscriptionNote } from './transcriptionNotes.ts'

/** A text without what is meant for the assistant alone: the note on dictated words, and marks of hidden passwords. */
export const wordsForPeople = (text: string) => stripMailCredentialMarkers(stripTranscriptionNote(text))
