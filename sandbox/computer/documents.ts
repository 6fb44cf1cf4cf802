/*
 * Builds small Office and PDF files from plain strings and returns them as Buffers. The Office
 * files are XML parts zipped together, in which relationship ids tie one part to the next; the PDF
 * is written by hand as numbered objects followed by a table of their byte positions. In both, ids
 * and numbers come from array positions, so a change of order in one place has to be matched where
 * the number is used again.
 */
import { strToU8, zipSync } from 'fflate'

const archive = (files: Record<string, string>) =>
  Buffer.from(zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)]))))

/**
 * The ampersand goes first; the other way round, "<" would become "&amp;lt;".
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

const types = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const relation = (id: string, type: string, target: string) =>
  `<Relationship Id="${id}" Type="${types}/${type}" Target="${target}"/>`
const relations = (...all: string[]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${all.join('')}</Relationships>`

/** A workbook with a sheet for each name; numbers stay numbers. */
export function workbook(sheets: Record<string, (string | number)[][]>): Buffer {
  const names = Object.keys(sheets)
  // Text is written into the cell itself, so the workbook needs no table of shared strings.
  const cell = (value: string | number) =>
    typeof value === 'number'
      ? `<c><v>${value}</v></c>`
      : `<c t="inlineStr"><is><t>${escaped(value)}</t></is></c>`
  // The index joins three places: the first sheet is sheet1.xml here, and r1 both in the
  // workbook's list and in its relationships.
  const parts = names.map((name, index) => [
    `xl/worksheets/sheet${index + 1}.xml`,
    `<worksheet><sheetData>${sheets[name]!.map((row) => `<row>${row.map(cell).join('')}</row>`).join('')}</sheetData></worksheet>`,
  ])
  const list = names.map(
    (name, index) => `<sheet name="${name}" sheetId="${index + 1}" r:id="r${index + 1}"/>`,
  )
  return archive({
    'xl/workbook.xml': `<workbook xmlns:r="${types}"><sheets>${list.join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations(
      ...names.map((_, index) => relation(`r${index + 1}`, 'worksheet', `worksheets/sheet${index + 1}.xml`)),
    ),
    ...Object.fromEntries(parts),
  })
}

const wordNames = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const ownNumber = '<w:r><w:footnoteRef/></w:r>'

/** A Word file; a line that begins with "# " is a heading, and what follows "[^" at its end a note. */
export function wordFile(lines: readonly string[]): Buffer {
  const run = (text: string, look = '') => `<w:r>${look}<w:t>${escaped(text)}</w:t></w:r>`
  // Filled while the body is built, so `body` must be finished before the footnotes part is
  // written.
  const notes: string[] = []
  const paragraph = (line: string) => {
    const isHeading = line.startsWith('# ')
    const look = isHeading ? '<w:rPr><w:b/><w:sz w:val="32"/></w:rPr>' : ''
    // "Bitter.[^Old beans.]" gives the text "Bitter." and the note "Old beans.]", whose bracket
    // goes below.
    const [text = '', note] = (isHeading ? line.slice(2) : line).split('[^')
    // `push` returns the new length, so the first note gets id 1, the same as `index + 1` in the
    // footnotes part.
    const mark = note ? `<w:r><w:footnoteReference w:id="${notes.push(note.replace(']', ''))}"/></w:r>` : ''
    return `<w:p>${run(text, look)}${mark}</w:p>`
  }
  const body = lines.map(paragraph).join('')
  return archive({
    '[Content_Types].xml': '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"/>',
    // Some programs number the part with the text.
    '_rels/.rels': relations(relation('r1', 'officeDocument', 'word/document2.xml')),
    'word/_rels/document2.xml.rels': relations(relation('r1', 'footnotes', 'footnotes.xml')),
    'word/document2.xml': `<w:document ${wordNames}><w:body>${body}</w:body></w:document>`,
    'word/footnotes.xml': `<w:footnotes ${wordNames}>${notes
      .map(
        (note, index) =>
          `<w:footnote w:id="${index + 1}"><w:p>${ownNumber}${run(` ${note}`)}</w:p></w:footnote>`,
      )
      .join('')}</w:footnotes>`,
  })
}

/** A PDF with one text on each page. Like many invoices it names its Chinese font and doesn't bring it. */
export function pdfFile(pages: readonly string[]): Buffer {
  // The font's encoding reads two-byte codes with the high byte first, while Node writes the low
  // one first, hence the swap: "A" becomes 0041.
  const hex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex')
  const drawings = pages.map((text) => `BT /F1 28 Tf 60 740 Td <${hex(text)}> Tj ET`)
  // Five fixed objects come first, then two for each page: page 0 is object 6 with its drawing in
  // 7, page 1 is 8 with 9.
  const numberOf = (page: number) => 6 + 2 * page
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, page) => `${numberOf(page)} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [4 0 R] >>',
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /FontDescriptor 5 0 R /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >> >>',
    '<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >>',
    ...drawings.flatMap((drawing, page) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> /Contents ${numberOf(page) + 1} 0 R >>`,
      `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    ]),
  ]
  let file = '%PDF-1.4\n'
  // Positions must be in bytes. `file.length` counts characters, which is the same here because
  // the page texts are in hex and the rest is ASCII. Each entry has to be exactly 20 bytes long,
  // so the space before the line break counts.
  const places = objects.map((object, index) => {
    const place = String(file.length).padStart(10, '0')
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${place} 00000 n \n`
  })
  // `file` still ends before the table here, so its length is where the word "xref" will stand.
  // The size is one more than the objects because entry 0 counts too.
  const end = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF`
  return Buffer.from(`${file}xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}${end}`)
}
