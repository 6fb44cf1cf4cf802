import { timeOfDay } from '#shared/text/clockText.ts'
import { withoutMarks } from '#shared/text/ordinarySigns.ts'
import { oneLine } from '#shared/text/whitespace.ts'

/** The time of day: "09:05". */
export function formatClockTime(time: number | undefined) {
  const date = new Date(time || Number.NaN)
  return Number.isNaN(date.getTime()) ? '' : timeOfDay(date)
}

/** Only the end of a text is ever shown, so that is all that gets read of a long one. */
const longestRead = 4000

/** What Markdown says, in one line. */
export const plainPreviewText = (markdown: string) =>
  oneLine(
    withoutMarks(markdown.slice(-longestRead), (text) =>
      text
        .replace(/```[\s\S]*?```/g, ' [code] ')
        .replace(/`([^`]*)`/g, '$1')
        .replace(/!\[[^[\]]*\]\([^()]*\)/g, '')
        .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
        .replace(/^#{1,6}\s+/gm, '')
        .replace(/^[ \t]*(?:[>-]+(?:[ \t]+|$))+/gm, '')
        .replace(/[*_]+|~~/g, ' '),
    ),
  )

/** The end of a text, where the news are. */
export function tailEllipsis(text: string, max = 150) {
  const letters = [...oneLine(text)]
  return letters.length > max ? `…${letters.slice(1 - max).join('')}` : letters.join('')
}
