/*
 * Draws the footer that tells what a preview leaves out. A shortened text gets one sentence, a
 * table read page by page gets buttons for moving through it, and other tables get the counts of
 * what is shown. A document shown in full has no footer. `Notes` tells its parent element how tall
 * the footer is, through a CSS variable.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { sheetPreviewLimits } from '#shared/files/filePreview.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { TablePreview } from '../parsing/messages.ts'
import styles from './document.module.css'
import type { ShownDocument } from './PreviewDocument.ts'

interface Props {
  shown: ShownDocument
  /**
   * Takes where the new page begins, in rows and columns counted from zero, not a page number.
   */
  onPage: (offset: number, colOffset: number) => void
}

/** What the reader doesn't see of the file. */
export function DocumentNotes({ shown, onPage }: Props) {
  const tr = useTr()
  if ('truncated' in shown && shown.truncated) return <Notes>{tr('文件较大,只显示了开头部分')}</Notes>
  if (!('total' in shown)) return null
  // Compared with undefined because 0 is a valid offset: that of the first page.
  if (shown.offset !== undefined) {
    return (
      <Notes>
        {tr('大文件预览仅显示单元格内容；合并单元格、图表和部分样式可能不同，请以原文件为准。')}
        {shown.clipped && <Pager table={shown} onPage={onPage} />}
      </Notes>
    )
  }
  if (!shown.clipped && !shown.isIllustrated) return null
  const { rows, total } = shown
  // Only a side that is cut gets a line: 500 of 2,000 rows with all 10 columns shown mentions the
  // rows alone. The width is that of the first row, or 0 without rows.
  const sides = [
    { size: rows.length, all: total.rows, unit: tr('行') },
    { size: rows[0]?.length ?? 0, all: total.cols, unit: tr('列') },
  ]
  return (
    <Notes>
      {sides
        .filter(({ size, all }) => size < all)
        .map(({ size, all, unit }) => (
          <span key={unit}>
            {tr('表格较大,只显示了前')} <b>{size}</b> {unit} · {tr('共')} <b>{all}</b> {unit}
          </span>
        ))}
      {shown.isIllustrated && tr('图片、图表和文本框没有显示,请以原文件为准')}
    </Notes>
  )
}

/** The end of the document can be scrolled to above them. */
function Notes({ children }: { children: ReactNode }) {
  const notes = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    // The variable is set on the parent, as the notes' siblings couldn't inherit it from the
    // footer itself. So the notes have to stand directly in the element that uses it.
    const page = notes.current!.parentElement!
    const publish = () => page.style.setProperty('--footer', `${notes.current!.offsetHeight}px`)
    const sizes = new ResizeObserver(publish)
    sizes.observe(notes.current!)
    // The height is there before the first paint, without waiting for the observer.
    publish()
    return () => {
      sizes.disconnect()
      // Otherwise room would be kept for notes that are gone.
      page.style.removeProperty('--footer')
    }
  }, [])
  return (
    <footer ref={notes} className={styles.notes}>
      {children}
    </footer>
  )
}

/**
 * Moving through rows keeps the columns and the other way round. The buttons are disabled at
 * either end, so offsets that are whole multiples of the page size never drop below zero.
 */
function Pager({ table, onPage }: { table: TablePreview } & Pick<Props, 'onPage'>) {
  const tr = useTr()
  const { offset = 0, colOffset = 0, rows, total } = table
  // Counted from the rows that came, so a short last page is right: offset 400 with 37 rows reads
  // 401–437.
  const rowsEnd = offset + rows.length
  // Worked out from the limit instead, and capped: were it 50, offset 100 of 120 columns would end
  // at 120, not 150.
  const columnsEnd = Math.min(colOffset + sheetPreviewLimits.cols, total.cols)
  return (
    <>
      <div className={styles.pager}>
        <Button
          kind="text"
          size="small"
          disabled={offset === 0}
          onClick={() => onPage(offset - sheetPreviewLimits.rows, colOffset)}
        >
          {tr('上一页')}
        </Button>
        {offset + 1}–{rowsEnd} / {total.rows} {tr('行')}
        <Button
          kind="text"
          size="small"
          disabled={rowsEnd >= total.rows}
          onClick={() => onPage(offset + sheetPreviewLimits.rows, colOffset)}
        >
          {tr('下一页')}
        </Button>
      </div>
      {total.cols > sheetPreviewLimits.cols && (
        <div className={styles.pager}>
          <Button
            kind="text"
            size="small"
            disabled={colOffset === 0}
            onClick={() => onPage(offset, colOffset - sheetPreviewLimits.cols)}
          >
            {tr('前一组列')}
          </Button>
          {colOffset + 1}–{columnsEnd} / {total.cols}
          <Button
            kind="text"
            size="small"
            disabled={columnsEnd >= total.cols}
            onClick={() => onPage(offset, colOffset + sheetPreviewLimits.cols)}
          >
            {tr('后一组列')}
          </Button>
        </div>
      )}
    </>
  )
}
