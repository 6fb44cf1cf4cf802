import { replyFlavour } from './flavours.tsx'
import { BlockSplitter } from './parsing/BlockSplitter.ts'
import { partEnd } from './parsing/textParts.ts'
import { firstPart } from './useInParts.ts'

/** Reads a reply before anybody sees it; then it is drawn in half the time. What fails is told when it is drawn. */
export function prepareReply(text: string) {
  for (const source of new BlockSplitter().split(text.slice(0, partEnd(text, 0, firstPart))).flat())
    replyFlavour.prepare(source).catch(() => {})
}
