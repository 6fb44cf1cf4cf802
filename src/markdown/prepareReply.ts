import { BlockSplitter } from './BlockSplitter.ts'
import { replyFlavour } from './flavours.tsx'

/** Reads a reply before anybody sees it; then it is drawn in half the time. */
export function prepareReply(text: string) {
  for (const source of new BlockSplitter().split(text).flat()) void replyFlavour.drawFinished(source, '')
}
