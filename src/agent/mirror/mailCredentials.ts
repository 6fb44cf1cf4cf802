import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

/** The message without passwords of mailboxes, which don't stay on the phone. */
export function redactForMirror(message: SessionMessage): SessionMessage {
  if (message.role !== 'user') return message
  const content = message.content.map((part) => {
    if (part.type === 'text') {
      const text = redactMailCredentials(part.text)
      return text === part.text ? part : { ...part, text }
    }
    if (part.type === 'audio' && part.transcription?.status === 'completed' && part.transcription.text) {
      const text = redactMailCredentials(part.transcription.text)
      return text === part.transcription.text
        ? part
        : { ...part, transcription: { ...part.transcription, text } }
    }
    return part
  })
  return content.some((part, i) => part !== message.content[i]) ? { ...message, content } : message
}

/** A turn without passwords of mailboxes in what the user said during it. */
export function redactedRun(live: LiveRun): LiveRun {
  const blocks = live.blocks.map((block) =>
    block.kind === 'user' || block.kind === 'note'
      ? { ...block, text: redactMailCredentials(block.text) }
      : block,
  )
  return { ...live, blocks }
}
