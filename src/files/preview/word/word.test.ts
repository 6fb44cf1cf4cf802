/*
 * Builds small Word archives in memory, runs them through wordPieces and checks what comes out.
 * Most tests unpack the pieces again and compare the XML as text, since the pieces are ordinary
 * zip files; nothing is drawn here. The helpers write only the markup that a case needs, and the
 * expected strings depend on that exact markup. The first tests cover cutting and what travels
 * with a piece, the middle ones how the text is rewritten, and the last ones what is refused, cut
 * short or left out.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { hugePicture } from '#shared/media/testHugePicture.ts'
import { archiveOf } from '../archive/testArchive.ts'
import { wordPieces } from './wordPieces.ts'

/**
 * Ids follow the order of the entries, from r0 on. A body that says r:embed="r0" therefore means
 * the first part given, and putting another part before it would break that link.
 */
const relationsOf = (relations: Record<string, string>) =>
  `<Relationships>${Object.entries(relations).map(
    ([target, kind], index) =>
      `<Relationship Id="r${index}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${kind}" Target="${target}"/>`,
  )}</Relationships>`

/** A Word file whose text uses these parts, by their kinds. */
const documentOf = (body: string, parts: Record<string, string> = {}, more: Record<string, string> = {}) =>
  archiveOf({
    'word/document.xml': `<w:document><w:body>${body}<w:sectPr/></w:body></w:document>`,
    'word/_rels/document.xml.rels': relationsOf(parts),
    ...more,
  })

/**
 * Keeps the order of the pieces, so an index in the result is the place of a piece in the
 * document.
 */
const partsOf = async (file: Uint8Array) =>
  Promise.all(
    wordPieces(file).pieces.map(async (piece) => unzipSync(new Uint8Array(await piece.arrayBuffer()))),
  )
const textsOf = async (file: Uint8Array, main = 'word/document.xml') =>
  (await partsOf(file)).map((parts) => strFromU8(parts[main]!))

/**
 * Longer than the 50,000 characters after which a text is cut, so a cut falls right behind each
 * filler. Tests use it to push what follows into the next piece.
 */
const filler = `<w:p><w:t>${'x'.repeat(60_000)}</w:t></w:p>`

test('a long document is cut between its blocks, and each piece has the pictures that it shows', async () => {
  const text = (index: number) => `<w:p><w:t>${index} ${'x'.repeat(30_000)}</w:t></w:p>`
  // The first block ends at about 30,000 characters, too early for a cut, and the second at about
  // 60,000, where one is made. The picture and the last block make up the rest, so only the second
  // piece may carry the image.
  const long = documentOf(
    `${text(0)}${text(1)}<w:p><a:blip r:embed="r0"/></w:p>${text(2)}`,
    { 'media/a.png': 'image' },
    { 'word/media/a.png': 'a' },
  )
  const texts = await textsOf(long)
  const numbers = texts.map((text) => [...text.matchAll(/<w:t>(\d)/g)].map(([, number]) => number))
  expect(numbers).toEqual([['0', '1'], ['2']])
  expect((await partsOf(long)).map((parts) => 'word/media/a.png' in parts)).toEqual([false, true])
  // The measures of the page stand once in the source, at the end of the body, but must be
  // repeated in every piece.
  expect(texts.every((text) => text.endsWith('<w:sectPr/></w:body></w:document>'))).toBe(true)
})

test('a piece carries neither fonts nor embedded files, and the header comes with the first alone', async () => {
  const document = documentOf(
    filler + filler,
    { 'styles.xml': 'styles', 'fonts/font1.odttf': 'font', 'header1.xml': 'header', 'a.xlsx': 'package' },
    {
      'word/styles.xml': '<w:styles/>',
      'word/fonts/font1.odttf': 'a font',
      'word/a.xlsx': 'a sheet',
      'word/header1.xml': '<w:hdr/>',
      'word/_rels/header1.xml.rels': relationsOf({ 'media/logo.png': 'image' }),
      'word/media/logo.png': 'a logo',
    },
  )
  const usual = ['[Content_Types].xml', '_rels/.rels', 'word/_rels/document.xml.rels', 'word/document.xml']
  const header = ['word/_rels/header1.xml.rels', 'word/header1.xml', 'word/media/logo.png']
  const names = (await partsOf(document)).map((parts) => Object.keys(parts).sort())
  // The logo is found through the relations of the header, not those of the document, so it comes
  // and goes with the header. The font and the sheet are of kinds that wordPieces doesn't ask for.
  expect(names).toEqual([
    [...usual, ...header, 'word/styles.xml'].sort(),
    [...usual, 'word/styles.xml'].sort(),
  ])
})

test('a long table is cut between its rows, each part with the columns of the whole', async () => {
  const row = (index: number) =>
    `<w:tr><w:tc><w:p><w:t>${index} ${'x'.repeat(1000)}</w:t></w:p></w:tc></w:tr>`
  const table = `<w:tbl><w:tblGrid/>${Array.from({ length: 200 }, (_, index) => row(index)).join('')}</w:tbl>`
  const pieces = await textsOf(documentOf(table))
  // A row has a little over 1,000 characters, so 50,000 are reached after 48 rows. Four parts of
  // 48 leave 8 rows for the fifth. The whole table has about 210,000, well over the 100,000 up to
  // which a table stays in one piece.
  expect(pieces).toHaveLength(5)
  const whole =
    /^<w:document><w:body><w:tbl><w:tblGrid\/>(?:<w:tr>.*?<\/w:tr>)+<\/w:tbl><w:sectPr\/><\/w:body><\/w:document>$/
  for (const piece of pieces) expect(piece).toMatch(whole)
  const numbers = pieces.flatMap((piece) =>
    [...piece.matchAll(/<w:t>(\d+)/g)].map(([, number]) => Number(number)),
  )
  // No row may be lost at a cut, and none may be repeated with the head of the table.
  expect(numbers).toEqual(Array.from({ length: 200 }, (_, index) => index))
})

test('notes are counted through the whole text, and stand at its end', async () => {
  const note = (id: number) =>
    `<w:footnote w:id="${id}"><w:p><w:r><w:footnoteRef/></w:r><w:r><w:t>note ${id}</w:t></w:r></w:p></w:footnote>`
  const mark = (kind: string, id: number) => `<w:p><w:r><w:${kind}Reference w:id="${id}"/></w:r></w:p>`
  // The order differs from that in the parts on purpose: note 7 is mentioned first and becomes 1,
  // the endnote becomes 2 in the same count, and note 3 becomes 3. Nothing is stored for note 9,
  // so its mark vanishes without using up a number.
  const texts = await textsOf(
    documentOf(
      mark('footnote', 7) + filler + mark('endnote', 2) + filler + mark('footnote', 3) + mark('footnote', 9),
      { 'footnotes.xml': 'footnotes', 'endnotes.xml': 'endnotes' },
      {
        'word/footnotes.xml': `<w:footnotes xmlns:w14="w14">${note(3)}${note(7)}</w:footnotes>`,
        'word/endnotes.xml':
          '<w:endnotes><w:endnote w:id="2"><w:p><w:t>end</w:t></w:p></w:endnote></w:endnotes>',
      },
    ),
  )
  // Leaves out the fillers, which consist of x alone. The prefix is optional because the numbers
  // that are written in have none.
  const words = texts.map((text) => [...text.matchAll(/<(?:w:)?t>([^x]*?)</g)].map(([, word]) => word))
  // The notes make a piece of their own behind the text. The endnote shows no number there, for
  // its text holds no place for one.
  expect(words).toEqual([['1'], ['2'], ['3'], ['1', 'note 7', 'end', '3', 'note 3']])
  // The notes bring a prefix that the document doesn't know; it has to be declared at the root
  // once they stand there.
  expect(texts[3]).toMatch(/^<w:document xmlns:w14="w14">.*<w:sectPr\/><\/w:body><\/w:document>$/)
})

const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
/**
 * What a field shows lies between its "separate" and its "end". In the choice between two words,
 * the inner field with its result belongs to the condition of the outer one, so only the word
 * behind the outer "separate" is left.
 */
const field = (kind: string, more = '') => `<w:r><w:fldChar w:fldCharType="${kind}">${more}</w:fldChar></w:r>`
const order = (text: string) => `<w:r><w:instrText>${text}</w:instrText></w:r>`
const sign = (font: string, char: string) => `<w:r><w:sym w:font="${font}" w:char="${char}"/></w:r>`
const box = (text: string) => `<x:shape><w:txbxContent><w:p>${run(text)}</w:p></w:txbxContent></x:shape>`
/**
 * Without a "checked" element the default counts, which is 0 here: an empty box.
 */
const tickBox = (more: string) =>
  field('begin', `<w:ffData><w:checkBox><w:default w:val="0"/>${more}</w:checkBox></w:ffData>`) +
  order('FORMCHECKBOX') +
  field('end')

// Each case gives a name, the content of a paragraph and the words that must remain. The box comes
// out as "ab" although it stands before the "a": its words move behind the paragraph, and the
// second way of writing it is skipped once the first has given words. Pinyin comes before its
// letters in the file, but behind them between the signs that splitReadings looks for.
test.each([
  ['a clause that was moved', `<w:moveFrom>${run('x')}</w:moveFrom><w:moveTo>${run('a')}</w:moveTo>`, 'a'],
  ['a name that is a field', `<w:fldSimple w:instr="NAME &gt; 1">${run('王')}</w:fldSimple>`, '王'],
  ['what a program has marked', `<w:customXml>${run('a')}</w:customXml>${run('b')}`, 'ab'],
  [
    'a cell that is a field to fill in',
    `<w:tbl><w:tr><w:sdt><w:sdtPr/><w:sdtContent><w:tc><w:p>${run('a')}</w:p></w:tc></w:sdtContent></w:sdt></w:tr></w:tbl>`,
    'a',
  ],
  [
    'letters with pinyin',
    `<w:r><w:ruby><w:rt>${run('hàn')}</w:rt><w:rubyBase>${run('汉')}</w:rubyBase></w:ruby></w:r>`,
    '\ufff9汉\ufffahàn\ufffb',
  ],
  ['ticks', sign('Wingdings', 'F0FE') + sign('Wingdings 2', 'F0A3') + sign('Symbol', 'F0B1'), '☑☐±'],
  ['ticks as letters', '<w:r><w:rFonts w:ascii="Wingdings"/><w:t>\uf0fc</w:t></w:r>', '✓'],
  ['the boxes of a form', tickBox('<w:checked/>') + tickBox(''), '☒☐'],
  [
    'a choice between two words',
    `${field('begin')}${order('IF')}${field('begin')}${field('separate')}${run('男')}${field('end')}${field('separate')}${run('先生')}${field('end')}`,
    '先生',
  ],
  ['a number that stays on one line', `<w:r><w:t>010</w:t><w:noBreakHyphen/><w:t>123</w:t></w:r>`, '010-123'],
  [
    'a circled number',
    `${field('begin')}${order(' eq \\o\\ac(○,')}${order('1)')}${field('end')}${run('a')}`,
    '○1a',
  ],
  [
    'a box with words, written in two ways',
    `<w:r><mc:AlternateContent><mc:Choice><w:drawing>${box('b')}</w:drawing></mc:Choice><mc:Fallback><w:pict>${box('b')}</w:pict></mc:Fallback></mc:AlternateContent></w:r>${run('a')}`,
    'ab',
  ],
  ['a field without an end', `${field('begin')}${run('x')}</w:p><w:p>${run('a')}`, 'a'],
])('%s is written in words that are drawn', async (_, words, drawn) => {
  // The same words stand in the body, a header and a note, as each of these has to be rewritten.
  const part = `<w:p>${words}</w:p>`
  const note = '<w:footnoteReference w:id="1"/>'
  const pieces = await partsOf(
    documentOf(
      part + note,
      { 'header1.xml': 'header', 'footnotes.xml': 'footnotes' },
      {
        'word/header1.xml': `<w:hdr>${part}</w:hdr>`,
        'word/footnotes.xml': `<w:footnotes><w:footnote w:id="1">${part}</w:footnote></w:footnotes>`,
      },
    ),
  )
  // Words inside these elements don't count as drawn, so a case passes only if they were written
  // anew outside of them. The space or bracket behind the name keeps sdt from matching sdtPr, and
  // ruby from matching rubyBase.
  const passedOver = /<w:(moveFrom|moveTo|customXml|fldSimple|sdt|ruby|sym)[ >].*?<\/w:\1>/g
  // The notes form a second piece, which has no header; the empty array stands in for it.
  const wordsIn = (name: string) =>
    pieces
      .map((parts) => strFromU8(parts[name] ?? new Uint8Array()).replace(passedOver, ''))
      .flatMap((xml) => [...xml.matchAll(/<(?:w:)?t(?: [^>]*)?>([^<]*)</g)])
      .map(([, word]) => word)
      .join('')
  expect(wordsIn('word/header1.xml')).toBe(drawn)
  // The 1 is the mark of the note, and the words behind it are the note itself from the last
  // piece.
  expect(wordsIn('word/document.xml')).toBe(`${drawn}1${drawn}`)
})

test.each([
  ['twice', '<w:dstrike/>', '<w:strike/>'],
  ['once, and not twice', '<w:strike/><w:dstrike w:val="0"/>', '<w:strike/>'],
  ['and not underlined', '<w:strike/><w:u w:val="none"/>', '<w:strike/>'],
  ['no more, not even twice', '<w:dstrike w:val="0"/>', '<w:strike w:val="0"/>'],
  ['no more', '<w:strike w:val="0"/><w:u w:val="single"/>', '<w:strike w:val="0"/><w:u w:val="single"/>'],
])('a price that is crossed out %s reads so', async (_, look, drawn) => {
  const price = (look: string) => `<w:p><w:r><w:rPr>${look}</w:rPr><w:t>100</w:t></w:r></w:p>`
  const underlined = price('<w:u w:val="single"/>')
  const [text] = await textsOf(documentOf(price(look) + underlined))
  // The underlined price behind it must come out unchanged, so what is done to one run doesn't
  // reach the next.
  expect(text).toContain(price(drawn) + underlined)
})

test('pictures in a group stand by themselves', async () => {
  const picture = '<pic:pic><a:blip r:embed="r0"/><a:off x="9"/></pic:pic>'
  const group = `<w:drawing><wpg:wgp xmlns:a="a">${picture}${picture}</wpg:wgp></w:drawing>`
  const [text] = await textsOf(documentOf(`<w:p><w:r>${group}</w:r></w:p>`))
  // The drawing is taken out of its run, which stays behind empty, and each picture gets a
  // paragraph after it. The prefix declared on the group moves to the root, because the pictures
  // no longer stand inside the group.
  expect(text).toMatch(
    /^<w:document xmlns:a="a"><w:body><w:p><w:r><\/w:r><\/w:p>(?:<p><r><drawing>.*?<\/p>){2}<w:sectPr/,
  )
  expect(text).not.toContain('off')
})

test('the main part may have any name', async () => {
  const text = '<w:document><w:body><w:p><w:t>Hello</w:t></w:p></w:body></w:document>'
  const file = archiveOf({
    '_rels/.rels': relationsOf({
      'docProps/core.xml': 'core-properties',
      '/word/document2.xml': 'officeDocument',
    }),
    'word/document2.xml': text,
    'word/_rels/document2.xml.rels': relationsOf({ 'styles2.xml': 'styles' }),
    'word/styles2.xml': '<w:styles/>',
  })
  // This body ends without measures of the page, and must come back exactly as it was.
  expect(await textsOf(file, 'word/document2.xml')).toEqual([text])
  expect(Object.keys((await partsOf(file))[0]!)).toContain('word/styles2.xml')
})

/**
 * Two elements per run make 200,000, twice what a piece may weigh.
 */
const runs = '<w:r><w:t>a</w:t></w:r>'.repeat(100_000)
const styles = '<w:style/>'.repeat(110_000)
/**
 * Each level holds the next. If each box is drawn twice, 20 levels come to 2^20, about a million,
 * for the innermost.
 */
const boxes = (depth: number): string =>
  depth ? `<w:r><w:pict><w:txbxContent><w:p>${boxes(depth - 1)}</w:p></w:txbxContent></w:pict></w:r>` : ''

// The picture has to count in each place: 1,000 times 200,000 bytes, at 1,000 bytes per element,
// weigh 200,000, over the limit of 100,000. Counted once, it would weigh 200.
test.each([
  ['a paragraph of 100,000 runs', documentOf(`<w:p>${runs}</w:p>`)],
  ['a text without an end', documentOf(`<w:p><w:t>${'word '.repeat(200_000)}</w:t></w:p>`)],
  [
    'more styles than words',
    documentOf('<w:p/>', { 'styles.xml': 'styles' }, { 'word/styles.xml': `<w:styles>${styles}</w:styles>` }),
  ],
  [
    'a header as long as a book',
    documentOf('<w:p/>', { 'h.xml': 'header' }, { 'word/h.xml': `<w:hdr><w:p>${runs}</w:p></w:hdr>` }),
  ],
  ['boxes in boxes, each of which is drawn twice', documentOf(`<w:p>${boxes(20)}</w:p>`)],
  [
    'one picture in a thousand places',
    zipSync({
      ...unzipSync(documentOf('<w:p><a:blip r:embed="r0"/></w:p>'.repeat(1000), { 'media/a.png': 'image' })),
      'word/media/a.png': new Uint8Array(200_000),
    }),
  ],
])('%s is refused before it holds up the page', (_, file) => {
  // Repetition packs well, so the size of the file gives no hint of how much there is to draw.
  expect(file.length).toBeLessThan(50_000)
  expect(() => wordPieces(file)).toThrow('文件太大，无法预览，请下载后打开')
})

test('what comes before a piece that is too heavy is shown', () => {
  const { pieces, truncated } = wordPieces(documentOf(`${filler}<w:p>${runs}</w:p>`))
  // The filler is a piece by itself and already stored when the heavy paragraph ends the loop. An
  // error is thrown only if nothing was stored before.
  expect([pieces.length, truncated]).toEqual([1, true])
})

test('a picture with giant dimensions stays away', async () => {
  const document = documentOf('<w:p><a:blip r:embed="r0"/></w:p>', { 'media/a.png': 'image' })
  const giant = new Uint8Array(await hugePicture.arrayBuffer())
  // documentOf takes its parts as strings, so bytes are added by unpacking the archive and packing
  // it again.
  const [parts] = await partsOf(zipSync({ ...unzipSync(document), 'word/media/a.png': giant }))
  expect(Object.keys(parts!)).not.toContain('word/media/a.png')
})

test('a document whose entities could grow is refused', () => {
  const hostile = strToU8('<!DOCTYPE x [<!ENTITY a "aaaa">]><w:styles>&a;</w:styles>')
  // The entity stands in the styles, not in the main text, so the companions of a text have to be
  // checked too.
  const file = zipSync({ ...unzipSync(documentOf('<w:p/>')), 'word/styles.xml': hostile })
  expect(() => wordPieces(file)).toThrow('这个文件打不开,可能已经损坏')
})

test('a document that only holds a page of the web says that it can’t be read here', () => {
  const file = documentOf('<w:altChunk r:id="r0"/>', { 'a.mht': 'aFChunk' }, { 'word/a.mht': 'a page' })
  expect(() => wordPieces(file)).toThrow('这种格式在这里看不了，请用其他应用打开')
})

test('words around a page of the web are shown', async () => {
  const body = '<w:p><w:r><w:t xml:space="preserve"> 会议纪要</w:t></w:r></w:p><w:altChunk r:id="r0"/>'
  const file = documentOf(body, { 'a.mht': 'aFChunk' }, { 'word/a.mht': 'a page' })
  // The embedded page doesn't lead to an error as long as there are words beside it; drawWord
  // later puts a line in its place.
  expect(await textsOf(file)).toEqual([expect.stringContaining('会议纪要')])
})
