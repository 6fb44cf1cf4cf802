/** A text without the small pages that a model writes into it, which aren't shown as the markup that they are. */
export function withoutWidgets(text: string): string {
  const opening = /<show_widget/gi
  const closing = /<\/show_widget>/gi
  let words = ''
  let end = 0
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const content = text.indexOf('>', found.index) + 1
    if (!content) break
    words += text.slice(end, found.index)
    closing.lastIndex = content
    end = closing.exec(text) ? closing.lastIndex : text.length
    opening.lastIndex = end
  }
  return words + text.slice(end)
}
