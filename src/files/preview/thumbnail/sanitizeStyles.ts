const names = (text: string) => new Set(text.trim().split(/\s+/))

export const staticPageCssProperties = names(`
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

const isHarmless = (value: string) =>
  harmlessValue.test(value) &&
  [...value.matchAll(/([\w-]*)\s*\(/g)].every(([, name = '']) => harmlessFunctions.has(name.toLowerCase()))

/** The declarations of a style that only change how something looks, and fetch nothing. */
export function sanitizeInlineStyle(text: string): string {
  const kept = text.split(';', mostDeclarations).flatMap((piece) => {
    const colon = piece.indexOf(':')
    const property = piece.slice(0, Math.max(0, colon)).trim().toLowerCase()
    const value = piece.slice(colon + 1).trim()
    return staticPageCssProperties.has(property) && isHarmless(value) ? [`${property}:${value}`] : []
  })
  return kept.join(';')
}

/** The same for the rules of a whole style sheet. Of rules inside others the inner ones count. */
export function sanitizeStylesheet(text: string): string {
  const pieces = text.slice(0, longestSheet).split('}').slice(0, -1)
  const rules = pieces.map((piece) => piece.split('{').slice(-2)).filter(([selector]) => selector)
  const kept = rules.slice(0, mostRules).map(([selector = '', declarations = '']) => {
    const style = harmlessSelector.test(selector) && sanitizeInlineStyle(declarations)
    return style ? `${selector}{${style}}` : ''
  })
  return kept.join('')
}
