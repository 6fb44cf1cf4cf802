import { blockText, isWritable, withBlockText } from './blockText.ts'
import type { CloudDocBlock } from './cloudDoc.ts'
import { isList, itemText, listsIn } from './listText.ts'
import { isListDeletion, mergedList, withoutSeen } from './mergedList.ts'
import type { RichTextNode } from './richText.ts'
import { changeBetween, merged } from './textChange.ts'

const textOf = (content: RichTextNode) => blockText({ id: '', kind: content.type, content })

/** Contents never change, and each answer of the relay is compared with the same ones. */
const wholeTexts = new WeakMap<RichTextNode, string>()

/** All that people see in a block, ticks included. */
export function wholeText(content: RichTextNode): string {
  const known = wholeTexts.get(content)
  if (known !== undefined) return known
  const textOfItem = (item: RichTextNode) =>
    [tickOf(item) + itemText(item), ...listsIn(item).map(wholeText)].join('\n')
  const text = isList(content) ? (content.content ?? []).map(textOfItem).join('\n') : textOf(content)
  wholeTexts.set(content, text)
  return text
}

const tickOf = ({ attrs }: RichTextNode) => (attrs?.checked === true ? '☑' : '')

/** Whether something was only taken away. */
export const isDeletion = (before: RichTextNode, after: RichTextNode) =>
  isList(after) ? isListDeletion(before, after) : changeBetween(textOf(before), textOf(after)).text === ''

/**
 * Somebody's block with what was written here at the same time; nothing when both have written over the same words. In
 * a list that is looked at for each item, and one that both have written over is as the stronger wants it. What was
 * never sent can't be there, though somebody else has written the same.
 */
export function mergedBlock(
  from: RichTextNode,
  mine: RichTextNode,
  theirs: CloudDocBlock,
  stronger: 'mine' | 'theirs',
  mayBeThere = true,
): CloudDocBlock | undefined {
  const { content: now } = theirs
  if (isList(now)) {
    if (from.type !== now.type || mine.type !== now.type) return
    const [first, second] = stronger === 'mine' ? [mine, now] : [now, withoutSeen(from, mine, now)]
    return { ...theirs, content: mergedList(from, first, second) }
  }
  if (![from, mine, now].every((content) => isWritable({ ...theirs, content }))) return
  const [before, after, text] = [textOf(from), textOf(mine), textOf(now)]
  if (mayBeThere && hasChange(text, before, after)) return theirs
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
