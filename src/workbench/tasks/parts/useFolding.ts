/*
 * Measures a text against a number of lines and gives the height for its frame. It measures before
 * the first paint and again whenever the text's size changes.
 */
import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react'

const usualLineHeightPx = 22
/** Rounding makes texts that fit a little higher than their lines. */
const slackPx = 3

/**
 * A line height of `normal` parses to NaN, so the font size decides: 16 px gives 23.68.
 */
function lineHeightOf(element: Element) {
  const { fontSize, lineHeight } = getComputedStyle(element)
  const [line, font] = [Number.parseFloat(lineHeight), Number.parseFloat(fontSize) * 1.48]
  if (line > 0) return line
  return font > 0 ? font : usualLineHeightPx
}

interface Measured {
  overflows: boolean
  clamp: number
  full: number
}

/**
 * Differences of up to a pixel keep the old state object, so React doesn't draw again for them.
 */
const isAlike = (one: Measured, other: Measured) =>
  one.overflows === other.overflows &&
  Math.abs(one.clamp - other.clamp) <= 1 &&
  Math.abs(one.full - other.full) <= 1

/** Whether a text has more than so many lines, and the height that it then gets, folded or not. */
export function useFolding(element: RefObject<HTMLElement | null>, lines: number, isExpanded: boolean) {
  const [measured, setMeasured] = useState<Measured>({ overflows: false, clamp: 0, full: 0 })
  useLayoutEffect(() => {
    const text = element.current!
    const measure = () => {
      // Three lines of 22 px give 66: a text of 69 px still fits, one of 70 is folded.
      const clamp = Math.ceil(lineHeightOf(text) * lines)
      const full = Math.ceil(text.scrollHeight)
      const now = { overflows: full > clamp + slackPx, clamp, full }
      setMeasured((before) => (isAlike(before, now) ? before : now))
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(text)
    return () => sizes.disconnect()
  }, [element, lines])
  const { clamp, full, overflows } = measured
  const height = isExpanded ? Math.max(full + 2, clamp) : clamp
  return { canFold: overflows, style: overflows ? ({ height } satisfies CSSProperties) : undefined }
}
