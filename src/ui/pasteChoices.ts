import type { ClipboardEvent } from 'react'
import { isBlank } from '#shared/text/whitespace.ts'

/** Lets a field of one line take a list, be it lines or cells, with `separator` where browsers only leave a blank. */
export const pasteChoices = (separator: string) => (event: ClipboardEvent) => {
  const choices = event.clipboardData.getData('text/plain').split(/[\r\n\t]/)
  const filled = choices.filter((choice) => !isBlank(choice))
  if (filled.length < 2) return
  event.preventDefault()
  document.execCommand('insertText', false, filled.map((choice) => choice.trim()).join(separator))
}
