/** The word that an "@" menu completes. */
export interface MentionQuery {
  /** Place of the "@". */
  start: number
  end: number
  /** What stands between the "@" and the caret. */
  query: string
}

/**
 * The word at the caret when its "@" has just come in with an edit; always with `force`, by which an open menu
 * follows the caret.
 */
export function activeMentionQuery(
  previousText: string,
  text: string,
  caret = text.length,
  force = false,
): MentionQuery | undefined {
  const end = Math.max(0, Math.min(caret, text.length))
  const start = text.lastIndexOf('@', end - 1)
  const query = text.slice(start + 1, end)
  if (end === 0 || start < 0 || /\s/.test(query)) return
  if (!force) {
    const edit = editedPart(previousText, text, end)
    if (start < edit.start || start >= edit.end) return
  }
  return { start, end, query }
}

/** What an edit brought in, found from the ends that both texts share. */
export function editedPart(before: string, after: string, caret: number) {
  let tail = 0
  const mostTail = Math.min(after.length - caret, before.length)
  while (tail < mostTail && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  let head = 0
  const mostHead = Math.min(caret, before.length - tail)
  while (head < mostHead && before[head] === after[head]) head++
  return { start: head, end: after.length - tail }
}

/** The text with the picked name in place of the word; nothing when the word is no longer there. */
export function applyMentionCompletion(
  text: string,
  { start, end, query }: MentionQuery,
  name: string,
): { text: string; caret: number } | undefined {
  if (text.slice(start, end) !== `@${query}`) return
  const before = text.slice(0, start)
  const upToCaret = `${before}${/\S$/.test(before) ? ' ' : ''}@${name} `
  return { text: upToCaret + text.slice(end), caret: upToCaret.length }
}

const leadingWord = (text: string) => /^@[^\s@]*/.exec(text)?.[0]

/** What the skill menu looks for: the "@" word at the very start while the caret stands in it. */
export function skillMenuQuery(text: string, caret = text.length, caretEnd = caret): string | undefined {
  const word = leadingWord(text)
  if (word === undefined || caret < 1 || caret !== caretEnd || caret > word.length) return
  return text.slice(1, caret)
}

/** The text with the picked skill in place of its first "@" word. */
export function applySkillMenuPick(text: string, insertText: string): { text: string; caret: number } {
  const word = leadingWord(text)
  if (word === undefined) return { text, caret: text.length }
  const rest = text.slice(word.length)
  const space = /^\s/.test(rest) ? '' : ' '
  return { text: insertText + space + rest, caret: insertText.length + 1 }
}
