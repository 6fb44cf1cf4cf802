/** A code message in this language is shown as formatted text. */
export const isMarkdownFormat = (name: string) => /^(md|markdown)$/i.test(name.trim())
