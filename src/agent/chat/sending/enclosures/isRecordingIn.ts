import type { AudioPart, SessionMessage } from '#shared/transcript/sessionMessages.ts'

/** Whether this recording is in the message, which may have another id on the computer: its file tells. */
export const isRecordingIn = ({ content }: SessionMessage, recording: AudioPart | undefined) =>
  recording !== undefined && content.some((part) => part.type === 'audio' && part.source === recording.source)
