const names = (text: string) => new Set(text.trim().split(/\s+/))

const staticPageCssProperties = names(`
  display color background background-color font font-family font-size font-weight font-style text-align line-height
  letter-spacing white-space width height min-width min-height max-width max-height
  padding padding-top padding-right padding-bottom padding-left
  margin margin-top margin-right margin-bottom margin-left
  border border-top border-right border-bottom border-left
  border-width border-style border-color border-radius border-collapse
  grid-template-columns grid-template-rows gap flex flex-direction flex-wrap flex-grow flex-basis
  align-items justify-content box-sizing overflow
`)

const harmlessValue = /^[\w\s#.,%()+-]{1,180}$/
const harmlessFunctions = names('rgb rgba hsl hsla linear-gradient repeat minmax')
const harmlessSelector = /^[\w\s.#,>*+-]{1,220}$/
const mostDeclarations = 80
const mostRules = 120
const longestSheet = 24_576
const mostTracks = 50
/** What the picture's width usually leaves to a grid, and between its columns. */
const [width, gap] = [440, 12]
const unitPixels: Record<string, number> = { px: 1, em: 16, rem: 16 }

const lastName = (text: string) =>
  text
    .trimEnd()
    .split(/[^\w-]/)
    .at(-1)!
    .toLowerCase()

const isHarmless = (value: string) =>
  harmlessValue.test(value) &&
  value
    .split('(')
    .slice(0, -1)
    .every((before) => harmlessFunctions.has(lastName(before)))

/**
 * Says how often the tracks of a grid are repeated: as often as there is room in the picture, where that was left open.
 * Nothing when it is too often: some browsers stand still for minutes over a grid of a million tracks.
 */
function countTracks(value: string): string | undefined {
  let isSane = true
  const counted = value.replace(/(repeat\(\s*)([\w-]+)([^)]*)/gi, (_, start, count, tracks) => {
    const [, size = width, unit = 'px'] = /([\d.]{1,9})(px|r?em)/i.exec(tracks) ?? []
    const column = Number(size) * unitPixels[unit.toLowerCase()]!
    const room = Math.floor((width + gap) / (column + gap))
    const times = /^auto-fi(?:t|ll)$/i.test(count) ? Math.min(mostTracks, Math.max(1, room)) : Number(count)
    isSane &&= times <= mostTracks
    return `${start}${times}${tracks}`
  })
  return isSane ? counted : undefined
}

/** The declarations of a style that only change how something looks, and fetch nothing. */
export function sanitizeInlineStyle(text: string): string {
  const kept = text.split(';', mostDeclarations).flatMap((piece) => {
    const colon = piece.indexOf(':')
    const property = piece.slice(0, Math.max(0, colon)).trim().toLowerCase()
    const given = piece.slice(colon + 1).trim()
    const value = staticPageCssProperties.has(property) && isHarmless(given) && countTracks(given)
    return value ? [`${property}:${value}`] : []
  })
  return kept.join(';')
}

/** The harmless declarations of a whole style sheet. Of rules inside others the inner ones count. */
export function sanitizeStylesheet(text: string): string {
  const pieces = text.slice(0, longestSheet).split('}').slice(0, -1)
  const rules = pieces.map((piece) => piece.split('{').slice(-2)).filter(([selector]) => selector)
  const kept = rules.slice(0, mostRules).map(([selector = '', declarations = '']) => {
    const style = harmlessSelector.test(selector) && sanitizeInlineStyle(declarations)
    return style ? `${selector}{${style}}` : ''
  })
  return kept.join('')
}
