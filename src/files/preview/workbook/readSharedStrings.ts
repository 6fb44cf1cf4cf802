/*
 * Goes through the shared strings once and collects the needed ones by their index, joining the
 * pieces of a text and leaving out its phonetic readings.
 */
import type { RangedSource } from '../archive/RangedSource.ts'
import { PreviewError } from '../PreviewError.ts'
import { extended } from './readCells.ts'
import { readXmlParts } from './readWorkbookParts.ts'

/** The texts of a workbook that cells name by a number; those that aren't needed are passed over. */
export async function readSharedStrings(source: RangedSource, needed: ReadonlySet<number>, cap: number) {
  const texts = new Map<number, string>()
  if (!needed.size) return texts
  let index = -1
  let text: string | undefined
  let isText = false
  let isPhonetic = false
  await readXmlParts(
    source,
    {
      'xl/sharedStrings.xml': {
        open(name) {
          // The index has to grow for each entry, needed or not: if only 2 is needed, the first
          // two entries leave the text undefined and the third is kept.
          if (name === 'si') text = needed.has(++index) ? '' : undefined
          else if (name === 'rPh') isPhonetic = true
          else if (name === 't') isText = !isPhonetic
        },
        text(more) {
          if (text !== undefined && isText) text = extended(text, more)
        },
        close(name) {
          if (name === 't') isText = false
          else if (name === 'rPh') isPhonetic = false
          else if (name === 'si' && text !== undefined) texts.set(index, text)
        },
      },
    },
    cap,
  )
  // This happens when a cell names a number that no entry has.
  if (texts.size < needed.size) throw new PreviewError('表格文字数据不完整')
  return texts
}
