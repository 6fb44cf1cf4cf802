import type { CSSProperties } from 'react'
import { type CloudCellStyle, cellFillColors, cellTextColors } from './cloudTable.ts'

/** The drawing of a colour that people may choose; one from elsewhere isn't drawn. */
const drawn = (name: 'fill' | 'ink', colors: readonly string[], color: string | undefined) => {
  const at = color === undefined ? -1 : colors.indexOf(color.toLowerCase())
  return at < 0 ? undefined : `var(--cell-${name}-${at + 1})`
}

export const fillOf = (color: string | undefined) => drawn('fill', cellFillColors, color)
export const inkOf = (color: string | undefined) => drawn('ink', cellTextColors, color)

const across = { left: undefined, center: 'center', right: 'flex-end' } as const
const down = { top: 'flex-start', middle: undefined, bottom: 'flex-end' } as const

export const cellLook = ({ align, bg, bold, color, valign }: CloudCellStyle = {}): CSSProperties => ({
  background: fillOf(bg),
  color: inkOf(color),
  fontWeight: bold && 600,
  justifyContent: align && across[align],
  textAlign: align,
  alignItems: valign && down[valign],
})
