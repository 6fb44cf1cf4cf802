import { ReplyMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { mediaLines } from '#shared/transcript/mediaLines.ts'
import { FileLine } from './FileLine.tsx'
import { withoutWidgets } from './withoutWidgets.ts'

interface Props {
  text: string
  streaming?: boolean
}

/** What the assistant wrote: Markdown with the files that it presents between. */
export function ReplyBody({ text, streaming = false }: Props) {
  const parts = mediaLines(withoutWidgets(text), true)
  return parts.map(({ text: part, media }, index) => {
    const key = index
    if (media) return <FileLine key={key} entry={media.path} size={media.sizeLabel} />
    return <ReplyMarkdown key={key} text={part} growing={streaming && index === parts.length - 1} />
  })
}
