import type { Root } from 'mdast'
import { memo, type ReactNode, useState } from 'react'
import { findDiagramSources } from '../code/findDiagramSources.ts'
import { BlockSplitter } from './BlockSplitter.ts'
import { drawMarkdown } from './drawMarkdown.tsx'
import type { MarkdownElements } from './elements.ts'
import { MarkdownBoundary } from './MarkdownBoundary.tsx'
import styles from './markdown.module.css'
import { useSettled } from './useSettled.ts'
import { useUnhurried } from './useUnhurried.ts'

/** How the source is read and how it is drawn; each renderer of the app has one. */
export interface MarkdownFlavour {
  parse: (source: string) => Root
  elements: MarkdownElements
}

interface Props {
  text: string
  flavour: MarkdownFlavour
  /** More text follows. */
  growing?: boolean
}

/** Draws block by block, so that a long text costs no more for each piece that is added than a short one. */
export function Markdown({ text, flavour, growing = false }: Props) {
  const [splitter] = useState(() => new BlockSplitter())
  const groups = splitter.split(text)
  const definitions = growing ? '' : definitionsIn(text)
  return (
    <div className={styles.markdown}>
      {groups.map((blocks, index) => (
        <BlockGroup
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
          key={index}
          blocks={blocks}
          flavour={flavour}
          definitions={definitions}
          growing={growing && index === groups.length - 1}
        />
      ))}
    </div>
  )
}

/** The targets of links that are named elsewhere in the text. */
const definitionsIn = (text: string) =>
  text.includes(']:') ? (text.match(/^ {0,3}\[[^\]\n]+\]:[^\n]+/gm) ?? []).join('\n\n') : ''

interface BlockProps extends Required<Omit<Props, 'text'>> {
  definitions: string
}

const BlockGroup = memo(function BlockGroup({
  blocks,
  growing,
  ...rest
}: BlockProps & { blocks: readonly string[] }) {
  const settled = useSettled(!growing)
  return (
    <div className={styles.group} data-settled={settled || undefined}>
      {blocks.map((source, index) => (
        <MarkdownBoundary
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
          key={index}
          source={source}
        >
          <MarkdownBlock source={source} growing={growing && index === blocks.length - 1} {...rest} />
        </MarkdownBoundary>
      ))}
    </div>
  )
})

const MarkdownBlock = memo(function MarkdownBlock({
  source,
  growing,
  flavour,
  definitions,
}: BlockProps & { source: string }): ReactNode {
  const shown = useUnhurried(source, growing)
  const diagrams = findDiagramSources(shown)
  const root = flavour.parse(shown)
  if (!definitions || !shown.includes('[')) return drawMarkdown(root, flavour.elements, { diagrams })
  const named = flavour.parse(`${shown}\n\n${definitions}`)
  const children = named.children.slice(0, root.children.length)
  return drawMarkdown({ ...named, children }, flavour.elements, { diagrams, definitions: named })
})
