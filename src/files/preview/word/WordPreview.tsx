/*
 * Draws the pieces of a document one after the other into a shadow root, which keeps their styles
 * from the rest of the page. The effect begins anew when the pieces change, and its cleanup
 * empties the root and tells a running draw to stop. Until the first piece is in place, a waiting
 * line is shown.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { nextTask } from '#shared/nextTask.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import fades from '#ui/kit/sidewaysOverflow.css?inline'
import { markSidewaysOverflow } from '#ui/kit/sidewaysOverflow.ts'
import { damagedFileText } from '../PreviewError.ts'
import { ListNumbers } from './ListNumbers.ts'
import styles from './WordPreview.module.css'
import paper from './wordPaper.css?inline'

interface Props {
  /** Parts of one document that are drawn one after the other. */
  pieces: readonly Blob[]
  onFail: (why: string) => void
}

/** The text of a Word file. Its styles stay within, whatever they say. */
export function WordPreview({ pieces, onFail }: Props) {
  const tr = useTr()
  const host = useRef<HTMLDivElement>(null)
  const [isShown, setIsShown] = useState(false)
  // Calls the latest onFail without making it a reason to draw again.
  const failed = useEffectEvent(onFail)

  useEffect(() => {
    let isWanted = true
    // An element takes one shadow root and throws on a second, so a later run uses the first
    // again.
    const page = host.current!.shadowRoot ?? host.current!.attachShadow({ mode: 'open' })
    const draw = async () => {
      const { drawWord } = await import('./drawWord.ts')
      // Shared by the pieces, so that lists go on from one to the next; they must be drawn in
      // order.
      const numbers = new ListNumbers()
      for (const [index, piece] of pieces.entries()) {
        const place = { isFirst: index === 0, isLast: index === pieces.length - 1 }
        const drawn = await drawWord(piece, { ...place, numbers })
        // The cleanup may have run during the wait, and the root may already belong to newer
        // pieces.
        if (!isWanted) return
        const tables = drawn.querySelectorAll('table')
        page.append(drawn)
        for (const table of tables) markSidewaysOverflow(table)
        setIsShown(true)
        await nextTask()
      }
    }
    page.replaceChildren(Object.assign(document.createElement('style'), { textContent: paper + fades }))
    draw().catch(() => isWanted && failed(damagedFileText))
    return () => {
      isWanted = false
      page.replaceChildren()
    }
  }, [pieces])

  return (
    <>
      {!isShown && (
        <p className={styles.waiting} role="status">
          <Spinner /> {tr('正在打开…')}
        </p>
      )}
      <div className={styles.room} hidden={!isShown}>
        <div ref={host} />
      </div>
    </>
  )
}
