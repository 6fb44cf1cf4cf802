import { onFirstUse } from '#shared/onFirstUse.ts'
import { Recent } from '#shared/Recent.ts'

const typeset = new Recent<string>(300)

/** What nearly every formula is written in: fetched with the typesetter, none is laid out again when they arrive. */
const fonts = ['1em KaTeX_Main', 'italic 1em KaTeX_Math']

/** Sets formulas; it and its fonts are fetched when the first formula is to be seen. */
export const typesetter = onFirstUse(async () => {
  const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
  await Promise.allSettled(fonts.map((font) => globalThis.document?.fonts.load(font)))
  return (formula: string, displayMode: boolean) => {
    const key = `${displayMode} ${formula}`
    return (
      typeset.get(key) ??
      typeset.set(
        key,
        katex.renderToString(formula, {
          displayMode,
          output: 'html',
          throwOnError: false,
          errorColor: 'currentColor',
          strict: 'ignore',
          trust: false,
          maxExpand: 150,
          maxSize: 18,
        }),
      )
    )
  }
})
