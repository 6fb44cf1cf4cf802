const longFrom = 640
const mostLines = 9
const previewLength = 320
const previewLines = 4

/** Whether a message is shown collapsed. */
export const isLongText = (text: string) => text.length >= longFrom || text.split('\n').length > mostLines

/** The beginning of a long text, without half an emoji at its end. */
export function textPreview(text: string) {
  const cut = text.slice(0, previewLength).replace(/[\uD800-\uDBFF]$/, '')
  return `${cut.split('\n').slice(0, previewLines).join('\n')}…`
}
