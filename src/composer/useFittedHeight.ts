import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ComposerField, getComposerSelection, getComposerText } from './composerText.ts'

/** Keeps a field as high as its text, within the least and the greatest height of its style. */
export function useFittedHeight(fieldRef: RefObject<ComposerField | null>, value: string) {
  const fitted = useRef('')
  /** It can't grow any more. */
  const isFull = useRef(false)
  const adjust = useEffectEvent((hasGrown = false) => {
    if (fieldRef.current) isFull.current = fitToText(fieldRef.current, hasGrown)
  })
  const textChanged = useEffectEvent(() => {
    const before = fitted.current
    fitted.current = value
    const hasGrown = value.length > before.length && value.startsWith(before)
    const field = fieldRef.current
    if (!field || !hasGrown) return adjust()
    if (isFull.current) return showEnd(field, value.length)
    if (!fits(field)) adjust(true)
  })
  useLayoutEffect(() => textChanged(), [value])
  useEffect(() => {
    const field = fieldRef.current
    if (!field || !globalThis.ResizeObserver) return
    let { clientWidth } = field
    const sizes = new ResizeObserver(() => {
      // A full field has another height when its greatest one changes, such as with the keyboard.
      if (field.clientWidth === clientWidth && !isFull.current) return
      clientWidth = field.clientWidth
      adjust()
    })
    sizes.observe(field)
    return () => sizes.disconnect()
  }, [fieldRef])
}

/** Most keys add a letter for which there is room: fitting the field anew lays out the page several times. */
const fits = (field: ComposerField) => field.scrollHeight <= field.clientHeight

/** Whoever writes at the end sees it. */
function showEnd(field: ComposerField, length: number) {
  if (getComposerSelection(field).end >= length) field.scrollTop = field.scrollHeight
}

/**
 * At the end of the text the last line stays in view; anywhere else the field stays scrolled as it is. The answer is
 * whether the field has its greatest height.
 */
function fitToText(field: ComposerField, hasGrown: boolean) {
  const { style } = field
  const { length } = getComposerText(field)
  // Measuring lays the page out, and an empty field has its least height anyway.
  if (length === 0) {
    style.height = ''
    return false
  }
  const { scrollTop } = field
  const isAtEnd = getComposerSelection(field).end >= length
  const { minHeight, maxHeight, borderTopWidth, borderBottomWidth } = getComputedStyle(field)
  const least = Number.parseFloat(minHeight) || 0
  const most = Number.parseFloat(maxHeight) || Number.POSITIVE_INFINITY
  const borders = Number.parseFloat(borderTopWidth) + Number.parseFloat(borderBottomWidth)

  style.overflowY = 'hidden'
  // A text that doesn't fit tells its height as it is.
  if (!hasGrown) style.minHeight = style.height = '0'
  const content = field.scrollHeight
  style.overflowY = style.minHeight = ''
  const height = Math.max(least, Math.ceil(content + borders))
  style.height = content ? `${height}px` : ''
  if (height > most) field.scrollTop = isAtEnd ? field.scrollHeight : scrollTop
  return height > most
}
