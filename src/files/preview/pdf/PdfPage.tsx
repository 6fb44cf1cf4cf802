/*
 * Shows one page of a PDF as a list item whose box takes the page's proportions. The viewport
 * watcher sets nearness, which starts a PagePainter on the sheet; its answer settles the ratio and
 * lets the page's text appear, while an error brings a notice with a retry button. Leaving the
 * viewport clears the drawing but keeps the ratio, so the list does not shift.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { NearViewport } from '../document/NearViewport.ts'
import { PreviewError } from '../PreviewError.ts'
import type { OpenPdf } from './openPdf.ts'
import { PagePainter } from './PagePainter.ts'
import { PageWords } from './PageWords.tsx'
import styles from './pdf.module.css'

export interface PdfPageProps {
  pdf: OpenPdf
  number: number
  label: string
  width: number
  zoom: number
  /** Height by width until this page is known. */
  usualRatio: number
  sight: NearViewport
}

/** A page is drawn while it is near the viewport, and gives its memory back when it leaves. */
export function PdfPage({ pdf, number, label, width, zoom, usualRatio, sight }: PdfPageProps) {
  const tr = useTr()
  const page = useRef<HTMLLIElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  const painter = useRef<PagePainter>(undefined)
  // The first page counts as near from the start, so it is drawn without waiting for the watcher.
  const [isNear, setIsNear] = useState(number === 1)
  const [ratio, setRatio] = useState(usualRatio)
  const [isDrawn, setIsDrawn] = useState(false)
  const [failure, setFailure] = useState('')
  const [attempt, setAttempt] = useState(0)

  useEffect(() => sight.watch(page.current!, setIsNear), [sight])
  useEffect(() => {
    if (!isNear) return
    painter.current ??= new PagePainter(pdf, number, sheet.current!)
    painter.current.paint({ width, zoom }).then(
      (ratio) => {
        // No ratio means that a newer paint or a clear has overtaken this one, and the state is
        // left as it is.
        if (!ratio) return
        setRatio(ratio)
        setIsDrawn(true)
        setFailure('')
      },
      (error: unknown) => setFailure(error instanceof PreviewError ? error.message : '预览失败'),
    )
  }, [pdf, number, isNear, width, zoom, attempt])
  // Kept apart from the drawing effect: clearing there would empty the sheet at each change of
  // width or zoom, while the painter keeps the old drawing until the new one is ready.
  useEffect(() => {
    if (isNear) return () => painter.current?.clear()
  }, [isNear])

  const retry = () => {
    setFailure('')
    // Only the change counts: it runs the drawing effect again though width and zoom are the same.
    setAttempt(attempt + 1)
  }
  return (
    <li ref={page} className={styles.page} style={{ aspectRatio: `1 / ${ratio}` }}>
      <div ref={sheet} className={styles.sheet} role="img" aria-label={label} />
      {isNear && !failure && (
        <span className={styles.waiting}>
          <Spinner size={24} />
        </span>
      )}
      {failure && (
        <div className={styles.failure} role="alert">
          <p>{tr(failure)}</p>
          <Button icon="refresh" onClick={retry}>
            {tr('重试')}
          </Button>
        </div>
      )}
      {isNear && isDrawn && <PageWords pdf={pdf} number={number} />}
      <span className={styles.number} aria-hidden="true">
        {number}
      </span>
    </li>
  )
}
