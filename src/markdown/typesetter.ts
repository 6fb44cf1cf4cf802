import { onFirstUse } from '#shared/onFirstUse.ts'
import { Recent } from '#shared/Recent.ts'

const typeset = new Recent<string>(300)

/** Sets formulas; it and its fonts are fetched when the first formula is to be seen. */
export const typesetter = onFirstUse(async () => {
  const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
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
