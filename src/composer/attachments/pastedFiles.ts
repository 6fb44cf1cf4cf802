import { isBlank } from '#shared/text/whitespace.ts'

/** The files of a paste, without the picture that office programs add of the words they copy. */
export function pastedFiles(clipboard: DataTransfer): File[] {
  const files = [...clipboard.files]
  const isPictured = files.length > 0 && !isBlank(clipboard.getData('text/plain')) && hasWords(clipboard)
  return isPictured ? files.filter(({ type }) => !type.startsWith('image/')) : files
}

function hasWords(clipboard: DataTransfer) {
  const { body } = new DOMParser().parseFromString(clipboard.getData('text/html'), 'text/html')
  for (const unread of body.querySelectorAll('style, script')) unread.remove()
  return !isBlank(body.textContent)
}
