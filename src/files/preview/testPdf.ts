/*
 * Writes small PDF files by hand, as text, for tests of fonts, huge pictures and forms within
 * forms. Each maker lists its objects in order and pdfOf numbers them from 1, so a reference such
 * as 5 0 R means the fifth entry, and moving an entry breaks it. What is written is ASCII, so
 * lengths of strings are also offsets in bytes.
 */
import { zlibSync } from 'fflate'

/**
 * Two bytes a character, as the encoding UniGB-UCS2-H reads them: the letter A becomes 0041.
 */
const hex = (text: string) =>
  `<${[...text].map((char) => char.charCodeAt(0).toString(16).padStart(4, '0')).join('')}>`

/** A PDF with a Chinese text whose font it doesn't bring along, as many invoices are. */
export function testPdf(text: string, pages = 1): Blob {
  const drawing = `BT /F1 40 Tf 60 700 Td ${hex(text)} Tj ET`
  // The pages are all the same object 3, so more of them hardly make the file larger.
  const kids = Array.from({ length: pages }, () => '3 0 R').join(' ')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${pages} >>`,
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [6 0 R] >>',
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >> /FontDescriptor 7 0 R /DW 1000 >>',
    '<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >>',
  ]
  return pdfOf(objects)
}

/** A black picture over a whole page, packed twice. */
export function picturePdf(side: number): Blob {
  // Zeros are black in DeviceGray, one byte a pixel. They pack so evenly that a second round
  // shrinks them once more.
  const packed = zlibSync(zlibSync(new Uint8Array(side * side)))
  // Hex digits keep the file plain text, and the closing bracket ends them.
  const data = `${[...packed].map((byte) => byte.toString(16).padStart(2, '0')).join('')}>`
  const drawing = '595 0 0 842 0 0 cm /I Do'
  return pdfOf([
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /XObject << /I 5 0 R >> >> >>',
    `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    `<< /Type /XObject /Subtype /Image /Width ${side} /Height ${side} /ColorSpace /DeviceGray /BitsPerComponent 8 /Filter [/ASCIIHexDecode /FlateDecode /FlateDecode] /Length ${data.length} >>\nstream\n${data}\nendstream`,
  ])
}

/**
 * A form draws the next one ten times, and so on: each level makes ten times as much of a few letters. They are drawn by
 * the page, or by a pattern that fills it.
 */
export function formsPdf(levels: number, { inPattern = false } = {}): Blob {
  // The forms begin at object 6, so the one at a level draws object level + 7. The last one fills
  // a small square instead: 3 levels make 10 × 10 = 100 squares.
  const forms = Array.from({ length: levels }, (_, level) => {
    const drawing = level < levels - 1 ? '/F Do '.repeat(10) : '0 0 9 9 re f'
    return `<< /Type /XObject /Subtype /Form /BBox [0 0 595 842] /Resources << /XObject << /F ${level + 7} 0 R >> >> /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`
  })
  const drawing = inPattern ? '/Pattern cs /P scn 0 0 595 842 re f' : '/F Do'
  return pdfOf([
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /XObject << /F 6 0 R >> /Pattern << /P 5 0 R >> >> >>',
    `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    '<< /Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 595 842] /XStep 595 /YStep 842 /Resources << /XObject << /F 6 0 R >> >> /Length 5 >>\nstream\n/F Do\nendstream',
    ...forms,
  ])
}

function pdfOf(objects: readonly string[]) {
  let file = '%PDF-1.4\n'
  const offsets = objects.map((object, index) => {
    const offset = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    // The table wants entries of exactly 20 bytes: 10 digits, 5 digits, the letter, and the blanks
    // and line end between and after them.
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const table = file.length
  // One more than the objects, as entry 0 heads the list of free ones.
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}`
  return new Blob([
    file,
    `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF`,
  ])
}
