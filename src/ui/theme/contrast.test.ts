import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { avatarPairs } from './avatarColors.ts'
import { luminance, parseCssColor, type Rgb } from './cssColor.ts'
import { themes } from './themeTable.ts'

const styles = readFileSync(new URL('./themes.css', import.meta.url), 'utf8')

const grounds = ['bg-soft', 'bg', 'surface', 'raised', 'fill on surface', 'fill on bg-soft']
const codes = ['text', 'comment', 'keyword', 'string', 'number', 'function', 'type'].map(
  (part) => `code-${part}`,
)

/** Each text colour with the grounds that it stands on; "a on b" is a translucent ground over another. */
const pairs: [text: string, grounds: string[]][] = [
  [
    'text',
    [...grounds, 'fill-press on surface', 'selection on surface', 'accent-soft', 'diff-add', 'diff-del'],
  ],
  ['text-dim', grounds],
  ['text-faint', grounds],
  ['on-accent', ['accent']],
  ['accent-text', ['bg-soft', 'surface', 'raised', 'accent-soft']],
  ['link', ['bg-soft', 'surface', 'raised', 'bubble-other']],
  ['on-danger', ['danger']],
  ['danger-text', ['bg-soft', 'surface', 'raised', 'danger-soft']],
  ['success', ['surface', 'success-soft']],
  ['warning', ['surface', 'warning-soft']],
  ['on-bubble-own', ['bubble-own']],
  ['on-bubble-other', ['bubble-other']],
  ['on-toast', ['toast']],
  ...codes.map((code): [string, string[]] => [code, ['code-bg']]),
]

function colorsOf(theme: string) {
  const block = new RegExp(`data-theme="${theme}"\\] \\{(.*?)\\}`, 's').exec(styles)?.[1] ?? ''
  return Object.fromEntries(
    [...block.matchAll(/--([\w-]+): (#\w+);/g)].map(([, name, color]) => [name, color]),
  )
}

function contrast(one: Rgb, other: Rgb) {
  const [light = 0, dark = 0] = [luminance(one), luminance(other)].sort((a, b) => b - a)
  return (light + 0.05) / (dark + 0.05)
}

/** The colour that is seen where a translucent one (#rrggbbaa) lies on a ground. */
function laidOn(ground: Rgb, color: string): Rgb {
  const opacity = Number.parseInt(color.slice(7) || 'ff', 16) / 255
  return parseCssColor(color.slice(0, 7))!.map(
    (part, n) => part * opacity + ground[n]! * (1 - opacity),
  ) as Rgb
}

test.each(themes)('every text of $id can be read', ({ id }) => {
  const colors = colorsOf(id)
  const seen = (name: string): Rgb => {
    const [top = '', beneath] = name.split(' on ')
    return laidOn(beneath ? seen(beneath) : [0, 0, 0], colors[top]!)
  }
  const faint = pairs.flatMap(([text, grounds]) =>
    grounds.flatMap((ground) => {
      const ratio = contrast(seen(text), seen(ground))
      return ratio < 4.5 ? [`${text} on ${ground}: ${ratio.toFixed(2)}`] : []
    }),
  )
  expect(faint).toEqual([])
})

test.each(Object.entries(avatarPairs))('the letters of %s faces can be read', (_, faces) => {
  const ratios = faces.map(([ground, letter]) => contrast(parseCssColor(ground)!, parseCssColor(letter)!))
  expect(Math.min(...ratios)).toBeGreaterThanOrEqual(4.5)
})
