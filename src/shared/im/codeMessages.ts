/** The language of a new, empty code message. */
export const defaultCodeLanguage = 'markdown'

/** A code message in this language is shown as formatted text. */
export const isMarkdownFormat = (name: string) => /^(md|markdown)$/i.test(name.trim())
