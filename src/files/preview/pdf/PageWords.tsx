import { useEffect, useState } from 'react'
import type { OpenPdf, PDFPageProxy } from './openPdf.ts'
import styles from './pdf.module.css'

/** Pages of a book have some three thousand. A small file can repeat a few for ever. */
const mostLetters = 20_000

async function wordsOn(page: PDFPageProxy) {
  const { items } = await page.getTextContent()
  const words = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
  return words.slice(0, mostLetters)
}

interface Props {
  pdf: OpenPdf
  number: number
}

/** What stands on a page that is drawn, for those who have the screen read out. A scan has no words. */
export function PageWords({ pdf, number }: Props) {
  const [words, setWords] = useState('')
  useEffect(() => {
    let isWanted = true
    const read = async () => {
      const words = await wordsOn(await pdf.page(number))
      if (isWanted) setWords(words)
    }
    read().catch(() => {})
    return () => {
      isWanted = false
    }
  }, [pdf, number])
  const lines = words.split('\n').filter((line) => line.trim() !== '')
  return (
    <div className={styles.words}>
      {lines.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines stay as they are
        <p key={at}>{line}</p>
      ))}
    </div>
  )
}
