import { widgetsByTitle } from '#shared/transcript/widgets.ts'
import { autoReadFlag } from '#shared/voice/readAloud.ts'
import { announce } from '#ui/announce.ts'
import { cleanTextForSpeech } from '#voice/speech/speakableText.ts'
import { autoReadAiMessage } from '#voice/speech/speaker.ts'

/** A screen reader says the beginning; the reply itself is there to be read. */
const longest = 1000

/** Brings a new reply to those who don't look: read aloud if they want that, or else by their screen reader. */
export function tellReply(reply: string, isSeen: boolean) {
  const text = widgetsByTitle(reply)
  autoReadAiMessage(text)
  const words = isSeen && !autoReadFlag.get() && cleanTextForSpeech(text.slice(0, longest))
  if (words) announce(words)
}
