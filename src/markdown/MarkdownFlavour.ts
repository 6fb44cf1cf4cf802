import type { ReactNode } from 'react'
import { Recent } from '#shared/Recent.ts'
import { drawMarkdown } from './drawMarkdown.tsx'
import { readHalfFormula } from './halfFormula.ts'
import type { MarkdownElements } from './parsing/elements.ts'
import type { Parse } from './parsing/parse.ts'
import { namesFor, noTargets, type Targets } from './parsing/targets.ts'
import { readAhead } from './readAhead.ts'
import { typesetAhead } from './typesetter.ts'

/** How one renderer of the app reads Markdown and draws it. */
export class MarkdownFlavour {
  /** A conversation that is opened again needn't be read again. */
  readonly #finished = new Recent<ReactNode>(600)

  constructor(
    private readonly parse: Parse,
    private readonly elements: MarkdownElements,
  ) {}

  get keepsLines() {
    return this.elements.keepsLines === true
  }

  /** For a block of which the end is still to come. */
  drawGrowing(source: string): ReactNode {
    const root = readHalfFormula(source, this.parse) ?? this.parse(readAhead(source))
    return drawMarkdown(root, source, this.elements, { growing: true })
  }

  /** Reads a block that won't change before anybody sees it. */
  async prepare(source: string) {
    const root = this.parse(source)
    this.#finished.set(source, drawMarkdown(root, source, this.elements))
    await typesetAhead(root)
  }

  /** For a block that won't change; `targets` are those of links that the text names elsewhere. */
  drawFinished(source: string, targets: Targets = noTargets): ReactNode {
    const names = namesFor(source, targets)
    // Whether an address is used is not a matter of its block.
    if (names || source.includes(']:'))
      return drawMarkdown(this.parse(source, names), source, this.elements, { targets })
    return (
      this.#finished.get(source) ??
      this.#finished.set(source, drawMarkdown(this.parse(source), source, this.elements))
    )
  }
}
