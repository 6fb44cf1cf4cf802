import { ReplyMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { mediaLines } from '#shared/transcript/mediaLines.ts'
import { FileLine } from './FileLine.tsx'

interface Props {
  text: string
  streaming?: boolean
}

/** Small pages that a model writes into its text; they aren't shown as the markup that they are. */
const widget = /<show_widget[^>]*>[\s\S]*?(?:<\/show_widget>|$)/gi

/** What the assistant wrote: Markdown with the files that it presents between. */
export function ReplyBody({ text, streaming = false }: Props) {
  const words = /<show_widget/i.test(text) ? text.replace(widget, '') : text
  const parts = mediaLines(words, true)
  return parts.map(({ text: part, media }, index) => {
    const key = index
    if (media) return <FileLine key={key} entry={media.path} size={media.sizeLabel} />
    return <ReplyMarkdown key={key} text={part} growing={streaming && index === parts.length - 1} />
  })
}
