import { strToU8, type ZipOptions, zipSync } from 'fflate'

export const archiveOf = (files: Record<string, string>, options: ZipOptions = {}) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])), options)

export interface TestWorkbook {
  /** The rows of the first sheet as they stand in its file. */
  rows: string
  strings?: string
  styles?: string
  settings?: string
  target?: string
}

/** An .xlsx file with two sheets, of which the second is empty. */
export const workbookOf = ({
  rows,
  strings = '',
  styles = '',
  settings = '',
  target = 'sheet1.xml',
}: TestWorkbook) =>
  archiveOf({
    'xl/workbook.xml': `<workbook>${settings}<sheets><sheet name="First" sheetId="1" r:id="r1"/><sheet name="Second" sheetId="2" r:id="r2"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships><Relationship Id="r1" Target="${target}"/><Relationship Id="r2" Target="/xl/sheet2.xml"/></Relationships>`,
    'xl/sheet1.xml': `<worksheet><sheetData>${rows}</sheetData></worksheet>`,
    'xl/sheet2.xml': '<worksheet/>',
    'xl/sharedStrings.xml': `<sst>${strings}</sst>`,
    'xl/styles.xml': `<styleSheet>${styles}</styleSheet>`,
  })
