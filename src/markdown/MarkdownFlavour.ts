import type { Root } from 'mdast'
import type { ReactNode } from 'react'
import { Recent } from '#shared/Recent.ts'
import { drawMarkdown } from './drawMarkdown.tsx'
import type { MarkdownElements } from './elements.ts'
import { readAhead } from './readAhead.ts'

/** How one renderer of the app reads Markdown and draws it. */
export class MarkdownFlavour {
  /** A conversation that is opened again needn't be read again. */
  readonly #finished = new Recent<ReactNode>(600)

  constructor(
    private readonly parse: (source: string) => Root,
    private readonly elements: MarkdownElements,
  ) {}

  /** For a block of which the end is still to come. */
  drawGrowing(source: string): ReactNode {
    const root = this.parse(readAhead(source))
    const last = root.children.at(-1)
    // Half a formula is no formula: it stays as it is written until its end is there.
    if (last?.type === 'math' && !/\n\s*\$\$+\s*$/.test(source)) {
      root.children[root.children.length - 1] = { type: 'inlineCode', value: last.value }
    }
    return drawMarkdown(root, source, this.elements, { growing: true })
  }

  /** For a block that won't change; `definitions` are the targets of links that the text names elsewhere. */
  drawFinished(source: string, definitions: string): ReactNode {
    if (definitions && source.includes('[')) return this.#drawWith(definitions, source)
    return (
      this.#finished.get(source) ??
      this.#finished.set(source, drawMarkdown(this.parse(source), source, this.elements))
    )
  }

  #drawWith(definitions: string, source: string) {
    const own = this.parse(source).children.length
    const whole = this.parse(`${source}\n\n${definitions}`)
    const root = { ...whole, children: whole.children.slice(0, own) }
    return drawMarkdown(root, source, this.elements, { definitions: whole })
  }
}
