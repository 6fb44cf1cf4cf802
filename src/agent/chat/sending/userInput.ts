import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import type { ImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import type { AudioPart, ImagePart } from '#shared/transcript/sessionMessages.ts'
import type { UserInput } from '../model.ts'

/** Whether there is anything to send. */
export const hasContent = ({ text, images, imageRefs, audio }: UserInput) =>
  Boolean(text || images?.length || imageRefs?.length || audio)

/** What was typed, without how it stands with it. */
export const inputOfEntry = ({ text, images, imageRefs, audio, inputSource }: UserInput): UserInput => ({
  text,
  ...(images?.length && { images }),
  ...(imageRefs && { imageRefs }),
  ...(audio && { audio }),
  ...(inputSource && { inputSource }),
})

/** Reads what the phone itself has stored; the rest of the entry is the reader's. */
export function readStoredInput(value: unknown): (UserInput & { id: string }) | undefined {
  if (!isRecord(value)) return undefined
  const { id, text, images, imageRefs, audio, inputSource } = value
  if (typeof id !== 'string' || typeof text !== 'string') return undefined
  const isVoice = isRecord(audio) && audio.type === 'audio'
  const source = isVoice
    ? 'audio'
    : inputSource === 'typed' || inputSource === 'audio'
      ? inputSource
      : undefined
  return {
    id,
    text,
    ...(isFilled(images) && { images: images as ImagePart[] }),
    ...(isFilled(imageRefs) && { imageRefs: imageRefs as ImageRef[] }),
    ...(isVoice && { audio: audio as unknown as AudioPart }),
    ...(source && { inputSource: source }),
  }
}

const isFilled = (value: unknown) => Array.isArray(value) && value.length > 0

/** The same without passwords of mailboxes, as everything that is stored. */
export function withoutCredentials<Input extends UserInput>(input: Input): Input {
  const { audio } = input
  const spoken = audio?.transcription?.status === 'completed' ? audio.transcription : undefined
  return {
    ...input,
    text: redactMailCredentials(input.text),
    ...(audio &&
      spoken?.text && {
        audio: { ...audio, transcription: { ...spoken, text: redactMailCredentials(spoken.text) } },
      }),
  }
}

export function parseStoredList<Entry>(
  stored: string | undefined,
  read: (value: unknown) => Entry | undefined,
) {
  try {
    const list: unknown = JSON.parse(stored ?? '[]')
    return Array.isArray(list) ? list.flatMap((value) => read(value) ?? []) : []
  } catch {
    return []
  }
}
