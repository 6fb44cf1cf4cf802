import { BlockSplitter } from './BlockSplitter.ts'
import { replyFlavour } from './flavours.tsx'

/** So much of a reply is drawn at once. */
const firstPart = 20_000

/** Reads a reply before anybody sees it; then it is drawn in half the time. */
export function prepareReply(text: string) {
  for (const source of new BlockSplitter().split(text.slice(0, firstPart)).flat())
    void replyFlavour.drawFinished(source)
}
