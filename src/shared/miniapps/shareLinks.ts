import { cutAtCards } from '../text/cardLines.ts'
import { type MiniAppShare, miniAppLinkStart, parseMiniAppShareUri } from './share.ts'
import { clipShareTitle } from './shareTexts.ts'

export type MiniAppSegment = { type: 'text'; text: string } | ({ type: 'miniapp' } & MiniAppShare)

const markdownLink = /^\[((?:\\[\\[\]()]|[^\]\\\r\n]){1,240})\]\((pemberlo:\/\/miniapp\/[^\s()]{1,4096})\)$/

/** Cuts a text into text and cards of mini apps. A card stands alone in its line, outside code. */
export const splitMiniAppLinks = (text: string): MiniAppSegment[] =>
  cutAtCards(text, miniAppLinkStart, cardIn).map((part) =>
    part.card ? { type: 'miniapp', ...part.card } : { type: 'text', text: part.text },
  )

function cardIn(line: string): MiniAppShare | undefined {
  const [, label, link = line] = markdownLink.exec(line) ?? []
  const share = parseMiniAppShareUri(link)
  if (!share || share.title || label === undefined) return share
  const title = clipShareTitle(label.replace(/\\(.)/g, '$1'))
  return title ? { ...share, title } : share
}
