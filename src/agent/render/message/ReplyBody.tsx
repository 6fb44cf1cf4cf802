import { ReplyMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { isBlank } from '#shared/text/whitespace.ts'
import { mediaLines } from '#shared/transcript/attachments/mediaLines.ts'
import { splitWidgetSegments, withoutOpenTag } from '#shared/transcript/widgets.ts'
import { cards } from '../cards.ts'
import { PresentedMedia } from '../media/PresentedMedia.tsx'

interface Props {
  text: string
  streaming?: boolean
}

/** What the assistant wrote: words and the small pages between them. */
export function ReplyBody({ text, streaming = false }: Props) {
  const segments = splitWidgetSegments(streaming ? withoutOpenTag(text) : text)
  return segments.map((segment, index) => {
    const key = index
    const growing = streaming && index === segments.length - 1
    if (segment.kind === 'widget')
      return segment.html && <cards.widget key={key} html={segment.html} growing={growing} />
    return !isBlank(segment.text) && <Words key={key} text={segment.text} growing={growing} />
  })
}

/** Markdown with the files that the assistant presents between. */
function Words({ text, growing }: { text: string; growing: boolean }) {
  const parts = mediaLines(text, true)
  return parts.map(({ text: part, media }, index) => {
    const isGrowing = growing && index === parts.length - 1
    // A path that is still being written leads nowhere.
    const key = [index, media?.path].join(' ')
    if (media) return !isGrowing && <PresentedMedia key={key} media={media} />
    return <ReplyMarkdown key={key} text={part} growing={isGrowing} />
  })
}
