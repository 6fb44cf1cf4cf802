import { getComposerSelection, getComposerText, setComposerCaret } from '#composer/composerText.ts'

const steps: Record<string, 1 | -1> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

const isUpright = (key: string) => key === 'ArrowUp' || key === 'ArrowDown'

/** The lines of a text as they are drawn; none of an empty one. */
function linesOf(field: HTMLElement) {
  const inside = document.createRange()
  inside.selectNodeContents(field)
  return [...inside.getClientRects()].filter(({ height }) => height > 0)
}

const caretBox = () => document.getSelection()?.getRangeAt(0).getClientRects()[0]

/** Whether an arrow leads out of the field, and which way; nothing while there is text to go through. */
export function stepOut(field: HTMLElement, { altKey, ctrlKey, key, metaKey, shiftKey }: KeyboardEvent) {
  const step = steps[key]
  if (!step || altKey || ctrlKey || metaKey || shiftKey) return
  const { end, start } = getComposerSelection(field)
  const text = getComposerText(field)
  const ahead = step < 0 ? text.slice(0, start) : text.slice(start)
  if (start !== end) return
  if (!isUpright(key)) return ahead === '' ? step : undefined
  const caret = caretBox()
  const edge = linesOf(field).at(step < 0 ? 0 : -1)
  // On an empty line a caret has no box.
  const isInside =
    caret && edge ? (step < 0 ? caret.top >= edge.bottom : caret.bottom <= edge.top) : ahead.includes('\n')
  return isInside ? undefined : step
}

/** Puts the caret where the arrow leads: up and down it stays in its column. */
export function stepInto(field: HTMLElement, step: 1 | -1, key: string) {
  const x = isUpright(key) ? caretBox()?.left : undefined
  field.focus()
  setComposerCaret(field, step < 0 ? getComposerText(field).length : 0)
  const line = linesOf(field).at(step < 0 ? -1 : 0)
  if (x === undefined || !line) return
  const place = document.caretRangeFromPoint?.(x, line.top + line.height / 2)
  if (place && field.contains(place.startContainer))
    document.getSelection()?.collapse(place.startContainer, place.startOffset)
}
