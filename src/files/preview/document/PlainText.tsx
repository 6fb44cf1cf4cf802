import { memo } from 'react'
import { useInParts } from '#markdown/useInParts.ts'
import { textPieces } from '#shared/text/textPieces.ts'
import styles from './document.module.css'
import { textBlocks } from './textBlocks.ts'

/** A text as it is written. A long one comes block by block, so that it never holds up the page. */
export function PlainText({ text }: { text: string }) {
  return (
    <div className={styles.text}>
      {textBlocks(useInParts(text)).map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
        <Block key={index} text={block} />
      ))}
    </div>
  )
}

const Block = memo(function Block({ text }: { text: string }) {
  return <pre>{textPieces(text)}</pre>
})
