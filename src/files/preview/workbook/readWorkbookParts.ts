import type { RangedSource } from '../archive/RangedSource.ts'
import { readZipEntries } from '../archive/readZipEntries.ts'
import { type XmlHandlers, xmlEventStream } from '../archive/xmlEventStream.ts'
import { PreviewError } from '../PreviewError.ts'
import { resolveWorkbookTarget } from './resolveWorkbookTarget.ts'

/** Styles and names that were copied from book to book for years take some megabytes. */
const workbookPartsCap = 32 * 1024 * 1024

/** What a workbook says of itself, its cells left aside. */
export interface WorkbookParts {
  /** Without those that are hidden. */
  sheets: { name: string; relation: string }[]
  /** The parts that relations lead to. */
  targets: Map<string, string>
  /** Days are counted from 1904. */
  date1904: boolean
  /** Whoever wrote it left the calculating to others: its formulas give 0, or nothing. */
  isUncalculated: boolean
  /** The format codes that the workbook adds, by their ids. */
  formats: Map<number, string>
  /** The id of the number format of each cell style. */
  styles: number[]
}

/** Reads several parts of an archive at once; the answer says which of them there are. */
export function readXmlParts(
  source: RangedSource,
  parts: Readonly<Record<string, XmlHandlers>>,
  cap: number,
) {
  const streams = new Map(Object.entries(parts).map(([name, handlers]) => [name, xmlEventStream(handlers)]))
  return readZipEntries(
    source,
    new Set(streams.keys()),
    (name, bytes, last) => streams.get(name)!(bytes, last),
    cap,
  )
}

export const isTrue = (value: string) => value === '1' || value === 'true'

export async function readWorkbookParts(source: RangedSource): Promise<WorkbookParts> {
  const parts: WorkbookParts = {
    sheets: [],
    targets: new Map(),
    date1904: false,
    isUncalculated: false,
    formats: new Map(),
    styles: [],
  }
  let isInCellFormats = false
  await readXmlParts(
    source,
    {
      'xl/workbook.xml': {
        open(name, { name: title, id, state = '', date1904 = '', fullCalcOnLoad = '' }) {
          const isShown = !/^(?:very)?hidden$/i.test(state)
          if (name === 'sheet' && title !== undefined && id && isShown)
            parts.sheets.push({ name: title, relation: id })
          if (name === 'workbookPr') parts.date1904 = isTrue(date1904)
          if (name === 'calcPr') parts.isUncalculated = isTrue(fullCalcOnLoad)
        },
      },
      'xl/_rels/workbook.xml.rels': {
        open(name, { Id, Target, TargetMode }) {
          if (name === 'Relationship' && Id && Target && TargetMode !== 'External')
            parts.targets.set(Id, Target)
        },
      },
      'xl/styles.xml': {
        open(name, { numFmtId, formatCode }) {
          if (name === 'cellXfs') isInCellFormats = true
          if (name === 'numFmt' && formatCode !== undefined) parts.formats.set(Number(numFmtId), formatCode)
          if (name === 'xf' && isInCellFormats) parts.styles.push(Number(numFmtId) || 0)
        },
        close(name) {
          if (name === 'cellXfs') isInCellFormats = false
        },
      },
    },
    workbookPartsCap,
  )
  if (!parts.sheets.length) throw new PreviewError('读不出工作簿目录')
  return parts
}

/** Where the cells of a sheet stand. */
export function sheetTarget({ sheets, targets }: WorkbookParts, sheet: number): string {
  const target = targets.get(sheets[sheet]!.relation)
  if (!target) throw new PreviewError('读不出这张表')
  return resolveWorkbookTarget(target)
}
