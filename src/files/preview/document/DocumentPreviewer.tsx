/*
 * Shows a file in the app by joining two long-lived objects: a PreviewDocument, which loads and
 * parses, and a ZoomStage, which scales. The component opens the document when it mounts and
 * closes it when it goes, and draws whatever phase the document's snapshot gives. Stage lends its
 * DOM elements to the ZoomStage for as long as it is mounted, while the zoom bar in the head talks
 * to the same object. Sheet and page choices go back to the PreviewDocument, whose next snapshot
 * redraws the page.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { markSidewaysOverflow } from '#ui/kit/sidewaysOverflow.ts'
import { useStore } from '#ui/useStore.ts'
import { PreviewParser } from '../parsing/PreviewParser.ts'
import { DocumentBody } from './DocumentBody.tsx'
import { DocumentNotes } from './DocumentNotes.tsx'
import styles from './document.module.css'
import { NearViewport } from './NearViewport.ts'
import { type LoadFile, PreviewDocument, type ShownDocument } from './PreviewDocument.ts'
import { SheetTabs } from './SheetTabs.tsx'
import { ZoomBar } from './ZoomBar.tsx'
import { ZoomStage } from './ZoomStage.ts'

interface Props {
  name: string
  /** 0 when nobody knows it yet. */
  size: number
  load: LoadFile
  /** Hands the file to somebody who can show it. */
  onOpenExternally?: (() => void) | undefined
  allowLargeSpreadsheet?: boolean
  /** Draws the page's head around the rows that the document adds to it. */
  head: (rows: ReactNode) => ReactNode
}

/** A document inside the app. Another document needs another previewer: its caller gives each a key. */
export function DocumentPreviewer({ head, onOpenExternally, ...file }: Props) {
  const tr = useTr()
  // The initializer runs for the first render only, so later values of name, size, load or
  // allowLargeSpreadsheet don't reach the document. That is why another file needs another key.
  const [preview] = useState(() => new PreviewDocument({ ...file, parser: new PreviewParser() }))
  // It is kept here and not in Stage, so the zoom outlives an error phase, during which Stage is
  // unmounted and its elements are let go.
  const [stage] = useState(() => new ZoomStage())
  const { phase, why, document: shown, sheet, sheetNames } = useStore(preview)

  useEffect(() => {
    void preview.open()
    return preview.close
  }, [preview])

  return (
    <section className={styles.root} aria-label={tr('文档预览')}>
      {head(
        <>
          <ZoomBar stage={stage} />
          {sheetNames.length > 1 && (
            <SheetTabs names={sheetNames} selected={sheet} onSelect={preview.selectPreviewSheet} />
          )}
        </>,
      )}
      {phase === 'ready' && shown ? (
        <>
          <Stage stage={stage} shown={shown} onFail={preview.fail} />
          <DocumentNotes shown={shown} onPage={preview.showPreviewPage} />
        </>
      ) : (
        <div className={styles.viewport}>
          {phase === 'error' ? (
            <div className={styles.state}>
              <ErrorState scene="message" message={tr(why!)} onRetry={preview.retry} />
              {onOpenExternally && (
                <Button kind="text" onClick={onOpenExternally}>
                  {tr('用其他应用打开')}
                </Button>
              )}
            </div>
          ) : (
            <p className={styles.waiting} role="status">
              <Spinner /> {tr('正在打开…')}
            </p>
          )}
        </div>
      )}
    </section>
  )
}

interface StageProps {
  stage: ZoomStage
  shown: ShownDocument
  onFail: (why: string) => void
}

/** The scrolling part, whose content can be scaled. */
function Stage({ stage, shown, onFail }: StageProps) {
  const viewport = useRef<HTMLDivElement>(null)
  const area = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const [sight, setSight] = useState<NearViewport>()
  // This also sets data-laid-out, which ZoomStage reads to choose between laying out and scaling.
  // The attribute must be absent for other kinds: a written "false" would still count as present.
  const isTable = 'total' in shown

  // The observer needs the viewport element as its root, which exists only after the first commit.
  // So the body is drawn in a second pass, once sight is set.
  useEffect(() => {
    const sight = new NearViewport(viewport.current!)
    const detach = stage.attach({
      viewport: viewport.current!,
      area: area.current!,
      content: content.current!,
    })
    setSight(sight)
    return () => {
      detach()
      sight.end()
    }
  }, [stage])
  useEffect(() => (isTable ? markSidewaysOverflow(viewport.current) : undefined), [isTable])
  // Another sheet is read from its beginning.
  useEffect(() => {
    // The effect follows the document object, so another page of the same sheet starts at the top
    // as well. It stands after the attaching effect because toStart does nothing without elements.
    if (shown) stage.toStart()
  }, [stage, shown])

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls needs the keyboard
    <div ref={viewport} className={styles.viewport} data-kind={shown.kind} tabIndex={0}>
      <div ref={area} className={styles.area}>
        <div ref={content} className={`chat-scale ${styles.content}`} data-laid-out={isTable || undefined}>
          {sight && <DocumentBody shown={shown} stage={stage} sight={sight} onFail={onFail} />}
        </div>
      </div>
    </div>
  )
}
