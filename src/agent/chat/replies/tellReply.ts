import { autoReadFlag } from '#shared/voice/readAloud.ts'
import { announce } from '#ui/announce.ts'
import { cleanTextForSpeech } from '#voice/speech/speakableText.ts'
import { autoReadAiMessage } from '#voice/speech/speaker.ts'

/** Brings a new reply to those who don't look: read aloud if they want that, or else by their screen reader. */
export function tellReply(text: string, isSeen: boolean) {
  autoReadAiMessage(text)
  const words = isSeen && !autoReadFlag.get() && cleanTextForSpeech(text)
  if (words) announce(words)
}
