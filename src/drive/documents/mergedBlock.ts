import { blockText, isWritable, withBlockText } from './blockText.ts'
import type { CloudDocBlock } from './cloudDoc.ts'
import { isList, itemText, listsIn } from './listText.ts'
import { isListDeletion, mergedList, withoutSeen } from './mergedList.ts'
import type { RichTextNode } from './richText.ts'
import { changeBetween, merged } from './textChange.ts'

const textOf = (content: RichTextNode) => blockText({ id: '', kind: content.type, content })

/** All that people see in a block, ticks included. */
export const wholeText = (content: RichTextNode): string =>
  isList(content)
    ? (content.content ?? [])
        .map((item) => [tickOf(item) + itemText(item), ...listsIn(item).map(wholeText)].join('\n'))
        .join('\n')
    : textOf(content)

const tickOf = ({ attrs }: RichTextNode) => (attrs?.checked === true ? '☑' : '')

/** Whether something was only taken away. */
export const isDeletion = (before: RichTextNode, after: RichTextNode) =>
  isList(after) ? isListDeletion(before, after) : changeBetween(textOf(before), textOf(after)).text === ''

/**
 * Somebody's block with what was written here at the same time; nothing when both have written over the same words. In
 * a list that is looked at for each item, and one that both have written over is as the stronger wants it.
 */
export function mergedBlock(
  from: RichTextNode,
  mine: RichTextNode,
  theirs: CloudDocBlock,
  stronger: 'mine' | 'theirs',
): CloudDocBlock | undefined {
  const { content: now } = theirs
  if (isList(now)) {
    if (from.type !== now.type || mine.type !== now.type) return
    const [first, second] = stronger === 'mine' ? [mine, now] : [now, withoutSeen(from, mine, now)]
    return { ...theirs, content: mergedList(from, first, second) }
  }
  if (![from, mine, now].every((content) => isWritable({ ...theirs, content }))) return
  const [before, after, text] = [textOf(from), textOf(mine), textOf(now)]
  if (hasChange(text, before, after)) return theirs
  const both = merged(before, after, text)
  if (both !== undefined) return withBlockText(theirs, both)
  // Words that somebody else has written there don't go with those that were deleted.
  return isDeletion(from, mine) ? theirs : undefined
}

/**
 * Whether a text has what was changed in another one: the words with a letter beside them, as they weren't before, or
 * all of that text with something in the middle of them.
 */
function hasChange(text: string, before: string, after: string) {
  const { from, text: words } = changeBetween(before, after)
  if (words && changeBetween(text, after).text === '') return true
  const [start, end] = [Math.max(0, from - 1), from + words.length]
  const pieces = words ? [after.slice(start, end), after.slice(from, end + 1)] : [after.slice(start, end + 1)]
  return pieces.some((piece) => piece !== words && text.includes(piece) && !before.includes(piece))
}
