import { isBlank } from '#shared/text/whitespace.ts'

/** What a paste with files brings: they go along with the text. Without files the field takes the paste by itself. */
export function splitPastedItems(clipboard: Pick<DataTransfer, 'files' | 'getData'>) {
  const pasted = [...clipboard.files]
  const isImage = ({ type }: File) => type.startsWith('image/')
  const text = clipboard.getData('text/plain')
  return {
    handled: pasted.length > 0,
    text: pasted.length > 0 && !isBlank(text) ? text : '',
    images: pasted.filter(isImage),
    files: pasted.filter((file) => !isImage(file)),
  }
}
