import type { Translate } from '../text/translate.ts'
import { isBlank } from '../text/whitespace.ts'

const phrase = '可能含口误或识别误差,请结合上下文自行校准理解'
const advice = ';有歧义先按最合理的解读执行,实在无法确定再问'

/** What is sent for dictated words: the typed text, a note for the assistant, and the words. */
export const formatTranscribedText = (typedText: string, transcription: string, translate: Translate) =>
  [
    ...(isBlank(typedText) ? [] : [typedText.trim(), '']),
    `[${translate('语音转写')} — ${phrase}${advice}]`,
    transcription.trim(),
  ].join('\n')

export const isTranscriptionNoteLine = (line: string) => line.startsWith('[') && line.includes(phrase)

export const hasTranscriptionNote = (text: string) =>
  text.includes(phrase) && text.split('\n').some(isTranscriptionNoteLine)

/** The typed words above the note. */
export function cutAtTranscriptionNote(text: string): string {
  if (!hasTranscriptionNote(text)) return text
  const lines = text.split('\n')
  lines.length = lines.findIndex(isTranscriptionNoteLine)
  while (lines.length && isBlank(lines.at(-1)!)) lines.pop()
  if (lines.at(-1)?.trim() === '---') lines.pop()
  return lines.join('\n').trimEnd()
}

/** The typed and the dictated words. */
export const stripTranscriptionNote = (text: string) =>
  hasTranscriptionNote(text)
    ? text
        .split('\n')
        .filter((line) => !isTranscriptionNoteLine(line))
        .join('\n')
        .trim()
    : text
