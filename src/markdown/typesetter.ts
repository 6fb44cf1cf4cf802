import type { Nodes } from 'mdast'
import { nextTask } from '#shared/nextTask.ts'
import { onFirstUse } from '#shared/onFirstUse.ts'
import { Recent } from '#shared/Recent.ts'

const typeset = new Recent<string>(300)

/** What nearly every formula is written in: fetched with the typesetter, none is laid out again when they arrive. */
const fonts = ['1em KaTeX_Main', 'italic 1em KaTeX_Math']

const longest = 2000
/** What a formula defines can grow without end from a few letters. */
const definition = /\\(?:[egx]?def|(?:future)?let|(?:re)?newcommand|providecommand)(?![a-zA-Z])/
const couldStopTheApp = (formula: string) => formula.length > longest || definition.test(formula)

/** Sets formulas, but none that could stop the app. It and its fonts are fetched when the first one is to be seen. */
export const typesetter = onFirstUse(async () => {
  const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
  await Promise.allSettled(fonts.map((font) => globalThis.document?.fonts.load(font)))
  return (formula: string, displayMode: boolean) => {
    if (couldStopTheApp(formula)) return undefined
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

/** Sets the formulas of a text before anybody sees them, one at a time. */
export async function typesetAhead(node: Nodes): Promise<void> {
  if (node.type === 'inlineMath' || node.type === 'math') {
    await typesetter.prepare()
    await nextTask()
    typesetter.snapshot()?.(node.value, node.type === 'math')
  } else if ('children' in node) {
    for (const child of node.children) await typesetAhead(child)
  }
}
