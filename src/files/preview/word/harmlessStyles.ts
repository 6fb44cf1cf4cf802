/** Whatever fetches something: written in full as the browser gives a declaration back. */
const fetches = /(?:url|image|image-set|src|element|paint)\(/i
/** The browser keeps these as they were written, with all disguises. */
const plainValue = /^[\w\s#.,%'"-]*$/

/** Takes out what would fetch something from elsewhere; pictures that the declaration itself holds may stay. */
export function tameDeclarations(style: CSSStyleDeclaration) {
  for (const name of [...style]) {
    const value = style.getPropertyValue(name)
    const isHarmless = name.startsWith('--')
      ? plainValue.test(value)
      : !fetches.test(value.replaceAll('url("data:image/', ''))
    if (!isHarmless) style.removeProperty(name)
  }
}

/** In a shadow root the outermost element is its host; there the numbers of lists begin. */
const withinRoot = (selector: string) => selector.replaceAll(':root', ':host')

/**
 * The rules of a style sheet from outside, read as the browser reads them: a sheet that was put together from a
 * document's own values may say more than its author meant.
 */
export function harmlessStyles(css: string): string {
  const page = document.implementation.createHTMLDocument('')
  const element = page.createElement('style')
  element.textContent = css
  page.head.append(element)
  const rules = [...(element.sheet?.cssRules ?? [])].filter((rule) => rule instanceof CSSStyleRule)
  for (const { style } of rules) tameDeclarations(style)
  return rules.map(({ selectorText, style }) => `${withinRoot(selectorText)} { ${style.cssText} }`).join('\n')
}
