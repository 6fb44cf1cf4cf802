/*
 * Opens a PDF and lists its pages in groups. An effect opens the file and measures page one, whose
 * ratio serves as the estimate for all pages; until both are done nothing is rendered. The stage
 * supplies the width and the rested zoom, which pass through the groups to each page.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { isRecord } from '#shared/records.ts'
import { useStore } from '#ui/useStore.ts'
import type { NearViewport } from '../document/NearViewport.ts'
import type { ZoomStage } from '../document/ZoomStage.ts'
import { damagedFileText, lockedFileText } from '../PreviewError.ts'
import { type OpenPdf, openPdf } from './openPdf.ts'
import { PdfPageGroup } from './PdfPageGroup.tsx'
import styles from './pdf.module.css'

/** Of a usual sheet of paper, until the first page says otherwise. */
const paperRatio = Math.SQRT2
/** A small file can claim to have any number of pages. */
const mostPages = 5000
const pagesPerGroup = 20

const isLocked = (error: unknown) => isRecord(error) && error.name === 'PasswordException'

interface Props {
  file: Blob
  stage: ZoomStage
  sight: NearViewport
  onFail: (why: string) => void
}

interface Opened {
  pdf: OpenPdf
  ratio: number
}

export function PdfPreview({ file, stage, sight, onFail }: Props) {
  const tr = useTr()
  const [opened, setOpened] = useState<Opened>()
  const { width, rested } = useStore(stage)
  // Calls the latest onFail without being a dependency, so a new callback from the parent does not
  // open the file again.
  const failed = useEffectEvent(onFail)

  useEffect(() => {
    const { opened, close } = openPdf(file)
    let isWanted = true
    const show = async () => {
      const pdf = await opened
      const first = (await pdf.page(1)).getViewport({ scale: 1 })
      // A height of zero, or zero by zero, gives 0 or NaN, and the paper ratio steps in.
      if (isWanted) setOpened({ pdf, ratio: first.height / first.width || paperRatio })
    }
    show().catch((error: unknown) => {
      if (isWanted) failed(isLocked(error) ? lockedFileText : damagedFileText)
    })
    // The flag falls before the reading ends, so an error caused by closing is not reported and a
    // late first page sets no state.
    return () => {
      isWanted = false
      close()
    }
  }, [file])

  if (!opened) return null
  const { pdf, ratio } = opened
  const count = Math.min(mostPages, pdf.pageCount)
  // 45 pages give three groups that begin at 1, 21 and 41, the last one cut off at 45.
  const firsts = Array.from(
    { length: Math.ceil(count / pagesPerGroup) },
    (_, group) => group * pagesPerGroup + 1,
  )
  return (
    <ol className={styles.pages} aria-label={fillPlaceholders(tr('{n} 页'), { n: pdf.pageCount })}>
      {firsts.map((first) => (
        <PdfPageGroup
          key={first}
          first={first}
          last={Math.min(count, first + pagesPerGroup - 1)}
          pdf={pdf}
          width={width}
          zoom={rested}
          usualRatio={ratio}
          sight={sight}
        />
      ))}
    </ol>
  )
}
