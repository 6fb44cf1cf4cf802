import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import type { ImageRef } from '#shared/media/imageRef.ts'
import { isRecord, readRows } from '#shared/records.ts'
import { readAudioPart, readPart } from '#shared/transcript/readMessage.ts'
import type { ImagePart, SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { UserInput } from '../model.ts'

/** Whether there is anything to send. */
export const hasContent = ({ text, images, imageRefs, audio }: UserInput) =>
  Boolean(text || images?.length || imageRefs?.length || audio)

/** What was typed, without how it stands with it. */
export const inputOfEntry = ({
  text,
  images,
  imageRefs,
  audio,
  voiceId,
  inputSource,
}: UserInput): UserInput => ({
  text,
  ...(images?.length && { images }),
  ...(imageRefs && { imageRefs }),
  ...(audio && { audio }),
  ...(voiceId && { voiceId }),
  ...(inputSource && { inputSource }),
})

/** The message as it will stand in the conversation. */
export const messageOf = (
  id: string,
  { text, images = [], audio }: UserInput,
  createdAt: number,
): SessionMessage => ({
  id,
  role: 'user',
  content: [...(text ? [{ type: 'text' as const, text }] : []), ...images, ...(audio ? [audio] : [])],
  createdAt,
})

/** Reads what the phone itself has stored; the rest of the entry is the reader's. */
export function readStoredInput(value: unknown): (UserInput & { id: string }) | undefined {
  if (!isRecord(value)) return undefined
  const { id, text, imageRefs, inputSource, voiceId } = value
  if (typeof id !== 'string' || typeof text !== 'string') return undefined
  const images = readImages(value.images)
  const audio = readAudioPart(value.audio)
  const source = audio
    ? 'audio'
    : inputSource === 'typed' || inputSource === 'audio'
      ? inputSource
      : undefined
  return {
    id,
    text,
    ...(images.length > 0 && { images }),
    // One that is no good is found out before the message leaves; without it a picture would be missing.
    ...(Array.isArray(imageRefs) && imageRefs.length > 0 && { imageRefs: imageRefs as ImageRef[] }),
    ...(audio && { audio }),
    ...(audio && typeof voiceId === 'string' && { voiceId }),
    ...(source && { inputSource: source }),
  }
}

export const readImages = (value: unknown) =>
  readRows(value, (image) =>
    isRecord(image) && image.type === 'image' ? (readPart(image) as ImagePart) : undefined,
  )

/** What the user sends without passwords of mailboxes, as everything that is stored. */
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
