/** What is being written, with somebody's name at its end; an "@" that stands there already is theirs. */
export function mentionInDraft(draft: string, name: string): string {
  const before = draft.replace(/@$/, '')
  return `${before}${before === '' || /\s$/.test(before) ? '' : ' '}@${name} `
}
