import { iconPaths } from '#ui/icons/iconPaths.ts'
import styles from './ComposerEditor.module.css'
import {
  type ComposerField,
  composerTextModel,
  getComposerSelection,
  setComposerCaret,
} from './composerText.ts'

const drawing = (paths: string) =>
  `url("data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="3 3 18 18">${paths}</svg>`,
  )}")`
const line = `<path d="${iconPaths.paperclip.join('')}" fill="none" stroke="#000" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round"/>`

const paperclips = new WeakMap<ComposerField, HTMLImageElement>()

/**
 * Keeps a paperclip at the start of an editable element, for as long as files go along with the text: Android's
 * keyboards don't send from a field that is empty. Other pictures have no place in it.
 */
export function keepPaperclip(field: ComposerField, isShown: boolean, name: string) {
  const paperclip = paperclips.get(field)
  for (const image of field.querySelectorAll('img')) if (!isShown || image !== paperclip) image.remove()
  if (!isShown || (paperclip && field.firstChild === paperclip)) return
  field.prepend(paperclip ?? newPaperclip(field, name))
  const isEmpty = composerTextModel(field).text === ''
  if (isEmpty && document.activeElement === field) setComposerCaret(field, 0)
}

function newPaperclip(field: ComposerField, alt: string) {
  // What shows is the mask, in the colour of the text.
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'
  const image = Object.assign(document.createElement('img'), { alt, src, draggable: false })
  image.className = styles.paperclip!
  image.style.setProperty('--drawing', drawing(line))
  paperclips.set(field, image)
  return image
}

/** Copies or cuts a selection with the paperclip as its text alone. */
export function copyWithoutPaperclip(event: ClipboardEvent, field: ComposerField) {
  const paperclip = paperclips.get(field)
  const selection = document.getSelection()
  if (!paperclip?.isConnected || !selection?.rangeCount) return
  if (!selection.getRangeAt(0).intersectsNode(paperclip)) return
  event.preventDefault()
  const { start, end } = getComposerSelection(field)
  event.clipboardData?.setData('text/plain', composerTextModel(field).text.slice(start, end))
  if (event.type === 'cut' && end > start) document.execCommand('delete')
}
