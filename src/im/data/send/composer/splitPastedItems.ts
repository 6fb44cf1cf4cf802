import { isBlank } from '#shared/text/whitespace.ts'

/** What a paste with files brings: they go along with the text. Without files the field takes the paste by itself. */
export function splitPastedItems(files: readonly File[], text: string) {
  const isImage = ({ type }: File) => type.startsWith('image/')
  return {
    handled: files.length > 0,
    text: files.length > 0 && !isBlank(text) ? text : '',
    images: files.filter(isImage),
    files: files.filter((file) => !isImage(file)),
  }
}
