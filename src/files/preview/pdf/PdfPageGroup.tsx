/*
 * Holds the place of a run of pages with a single empty list item of their estimated height, and
 * renders the pages themselves once that item is reached.
 */
import { useRef } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { useReached } from '../document/useReached.ts'
import { PdfPage, type PdfPageProps } from './PdfPage.tsx'

const gap = 16

interface Props extends Omit<PdfPageProps, 'number' | 'label'> {
  first: number
  last: number
}

/** Some pages of a document that may have thousands. They only keep their room until somebody comes near. */
export function PdfPageGroup({ first, last, ...page }: Props) {
  const tr = useTr()
  const room = useRef<HTMLLIElement>(null)
  const isReached = useReached(room, page.sight)
  const count = last - first + 1
  if (!isReached) {
    // Gaps lie only between pages: 20 pages of width 600 and ratio 1.5 take 20 * 900 + 19 * 16 =
    // 18304 pixels.
    const height = count * page.width * page.usualRatio + (count - 1) * gap
    return <li ref={room} style={{ flex: 'none', height }} />
  }
  return Array.from({ length: count }, (_, index) => {
    const number = first + index
    const label = fillPlaceholders(tr('第 {n} 页'), { n: number })
    return <PdfPage key={number} number={number} label={label} {...page} />
  })
}
