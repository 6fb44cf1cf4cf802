import { blockText, isWritable, withBlockText } from './blockText.ts'
import type { CloudDocBlock } from './cloudDoc.ts'
import { isList } from './listText.ts'
import { listChange, mergedList } from './mergedList.ts'
import { changeBetween, merged } from './textChange.ts'

/** How large the change from one to the other is, and whether something was only taken away. */
function changeOf(before: CloudDocBlock, after: CloudDocBlock) {
  if (isList(after.content)) return listChange(before.content, after.content)
  const { from, text, to } = changeBetween(blockText(before), blockText(after))
  return { size: to - from + text.length, isDeletion: text === '' }
}

export const isDeletion = (before: CloudDocBlock, after: CloudDocBlock) => changeOf(before, after).isDeletion

/**
 * A block with what both have written there; nothing when it was at the very same words. Nobody knows which of several
 * versions the other one has seen: it was the one most like theirs. In a list each item is merged by itself, and one
 * that both have written over is as the stronger wants it.
 */
export function mergedBlock(
  versions: readonly CloudDocBlock[],
  mine: CloudDocBlock,
  theirs: CloudDocBlock,
  stronger: 'mine' | 'theirs',
): CloudDocBlock | undefined {
  const sizes = versions.map((version) => changeOf(version, theirs).size)
  const seen = versions[sizes.lastIndexOf(Math.min(...sizes))]
  if (!seen) return
  if (isList(theirs.content)) {
    if ([seen, mine].some(({ content }) => content.type !== theirs.content.type)) return
    const [first, second] = stronger === 'mine' ? [mine, theirs] : [theirs, mine]
    return { ...theirs, content: mergedList(seen.content, first.content, second.content) }
  }
  if (!isWritable(theirs) || !versions.every(isWritable)) return
  const text = merged(blockText(seen), blockText({ ...theirs, content: mine.content }), blockText(theirs))
  return text === undefined ? undefined : withBlockText(theirs, text)
}
