import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type ComposerField, getComposerSelection, getComposerText } from './composerText.ts'

/** Keeps a field as high as its text, within the least and the greatest height of its style. */
export function useFittedHeight(fieldRef: RefObject<ComposerField | null>, value: string) {
  const fitted = useRef('')
  const adjust = useEffectEvent(() => {
    if (fieldRef.current) fitToText(fieldRef.current)
  })
  const textChanged = useEffectEvent(() => {
    const before = fitted.current
    fitted.current = value
    const hasGrown = value.length > before.length && value.startsWith(before)
    if (!hasGrown || !fits(fieldRef.current)) adjust()
  })
  useLayoutEffect(() => textChanged(), [value])
  useEffect(() => {
    const field = fieldRef.current
    if (!field || !globalThis.ResizeObserver) return
    let { clientWidth } = field
    const sizes = new ResizeObserver(() => {
      if (field.clientWidth === clientWidth) return
      clientWidth = field.clientWidth
      adjust()
    })
    sizes.observe(field)
    return () => sizes.disconnect()
  }, [fieldRef])
}

/** Most keys add a letter for which there is room: fitting the field anew lays out the page several times. */
const fits = (field: ComposerField | null) => field !== null && field.scrollHeight <= field.clientHeight

/** At the end of the text the last line stays in view; anywhere else the field stays scrolled as it is. */
function fitToText(field: ComposerField) {
  const { style } = field
  const { length } = getComposerText(field)
  // Measuring lays the page out, and an empty field has its least height anyway.
  if (length === 0) {
    style.height = ''
    return
  }
  const { scrollTop } = field
  const isAtEnd = getComposerSelection(field).end >= length
  const { minHeight, maxHeight, borderTopWidth, borderBottomWidth } = getComputedStyle(field)
  const least = Number.parseFloat(minHeight) || 0
  const most = Number.parseFloat(maxHeight) || Number.POSITIVE_INFINITY
  const borders = Number.parseFloat(borderTopWidth) + Number.parseFloat(borderBottomWidth)

  style.overflowY = 'hidden'
  style.minHeight = style.height = '0'
  const content = field.scrollHeight
  style.overflowY = style.minHeight = ''
  const height = Math.max(least, Math.ceil(content + borders))
  style.height = content ? `${Math.min(height, most)}px` : ''
  if (height > most) field.scrollTop = isAtEnd ? field.scrollHeight : scrollTop
}
