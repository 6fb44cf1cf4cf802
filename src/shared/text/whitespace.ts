export const isBlank = (text: string) => text.trim() === ''

/** Every run of white space becomes one space; the ends are trimmed. */
export const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Paragraphs stay apart by one empty line at most. */
export const collapseEmptyLines = (text: string) => text.replace(/\n{3,}/g, '\n\n')

/** Joins the texts that say something, one paragraph each. */
export const joinParagraphs = (texts: readonly string[], separator = '\n\n') =>
  texts.filter((text) => !isBlank(text)).join(separator)
