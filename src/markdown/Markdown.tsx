import { memo, type ReactNode, useState } from 'react'
import { MarkdownBoundary } from './MarkdownBoundary.tsx'
import type { MarkdownFlavour } from './MarkdownFlavour.ts'
import styles from './markdown.module.css'
import { BlockSplitter } from './parsing/BlockSplitter.ts'
import { noTargets, type Targets, targetsIn } from './parsing/targets.ts'
import { useInParts } from './useInParts.ts'
import { useKnownHeight } from './useKnownHeight.ts'
import { useUnhurried } from './useUnhurried.ts'

/** Often enough for words that appear one after another. */
const frameMs = 50
/** A longer list or table is drawn less often, since each time it is read from its beginning. */
const longFrom = 1500

interface Props {
  text: string
  flavour: MarkdownFlavour
  /** More text follows. */
  growing?: boolean
}

/** Draws block by block, so that a long text costs no more for each piece that is added than a short one. */
export function Markdown({ text, flavour, growing: isWritten = false }: Props) {
  const [splitter] = useState(() => new BlockSplitter())
  const shown = useInParts(useUnhurried(text, isWritten, frameMs))
  const growing = isWritten || shown.length < text.length
  const groups = splitter.split(shown)
  const targets = growing ? noTargets : targetsIn(groups.flat())
  return (
    <div className={styles.markdown} data-lines={flavour.keepsLines || undefined}>
      {groups.map((blocks, index) => (
        <BlockGroup
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
          key={index}
          blocks={blocks}
          flavour={flavour}
          targets={targets}
          growing={growing}
          isLast={index === groups.length - 1}
        />
      ))}
    </div>
  )
}

interface BlockProps extends Required<Omit<Props, 'text'>> {
  targets: Targets
}

const BlockGroup = memo(function BlockGroup({
  blocks,
  growing,
  isLast,
  ...rest
}: BlockProps & { blocks: readonly string[]; isLast: boolean }) {
  const [box, height] = useKnownHeight(blocks.join(''), growing && !isLast)
  return (
    <div
      ref={box}
      className={styles.group}
      data-growing={growing || undefined}
      data-known={height !== undefined || undefined}
      style={height ? { containIntrinsicHeight: `auto ${height}px` } : undefined}
    >
      {blocks.map((source, index) => (
        <MarkdownBoundary
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
          key={index}
          source={source}
        >
          <MarkdownBlock
            source={source}
            growing={growing && isLast && index === blocks.length - 1}
            {...rest}
          />
        </MarkdownBoundary>
      ))}
    </div>
  )
})

const MarkdownBlock = memo(function MarkdownBlock({
  source,
  growing,
  flavour,
  targets,
}: BlockProps & { source: string }): ReactNode {
  const wait = source.length < longFrom ? 0 : source.length / 20
  const shown = useUnhurried(source, growing, wait)
  return growing ? flavour.drawGrowing(shown) : flavour.drawFinished(shown, targets)
})
