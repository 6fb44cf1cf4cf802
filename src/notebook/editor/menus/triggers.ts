/** What was typed to open a menu, up to the caret. */
interface Trigger {
  /** Where it begins in the text of the block. */
  from: number
  query: string
}

/** Whether code has been begun with a backtick that isn't closed yet. */
export const isInsideCode = (textBefore: string) =>
  (textBefore.match(/\\?`/g)?.filter((backtick) => backtick === '`').length ?? 0) % 2 === 1

export function wikiLinkTrigger(textBefore: string): Trigger | undefined {
  const from = textBefore.lastIndexOf('[[')
  if (from < 0 || isInsideCode(textBefore)) return undefined
  const query = textBefore.slice(from + 2)
  return /\]\]|[\n[]/.test(query) ? undefined : { from, query }
}

export function slashTrigger(textBefore: string): Trigger | undefined {
  const query = /(^|\s)\/([^\s/]*)$/.exec(textBefore)?.[2]
  if (query === undefined || isInsideCode(textBefore)) return undefined
  return { from: textBefore.length - query.length - 1, query }
}
