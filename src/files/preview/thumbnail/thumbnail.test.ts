/*
 * Checks thumbnails of web pages, Word texts and tables on files made up in memory, without a real
 * worker. Pages go straight to sanitizePageToSvg, and bodyOf cuts out what lands between its body
 * tags. Archives go to makeDocThumbnail together with a file name, since the ending has a say in
 * the result. readDocThumbnail gets fake workers and a clock moved by hand, so its time limit
 * passes at once.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { archiveOf, workbookOf } from '../archive/testArchive.ts'
import { makeDocThumbnail } from './makeDocThumbnail.ts'
import { readDocThumbnail } from './readDocThumbnail.ts'
import { sanitizePageToSvg } from './sanitizePageToSvg.ts'

/** What stands in the picture's body. */
const bodyOf = (page: string) => /<body>(.*)<\/body>/s.exec(sanitizePageToSvg(page) ?? '')?.[1]

/**
 * Builds no more of a PNG than its signature, its header and empty chunks. There are no pixels and
 * the checksums are four zero bytes, so what is tested here is what can be told from sizes and
 * chunk names.
 */
function png(width: number, height: number, ...types: string[]) {
  const chunk = (type: string, data: Buffer) => {
    const length = Buffer.alloc(4)
    length.writeUInt32BE(data.length)
    return Buffer.concat([length, Buffer.from(type), data, Buffer.alloc(4)])
  }
  // The header has 13 bytes: the width at 0, the height at 4, and five more that stay zero here.
  const size = Buffer.alloc(13)
  size.writeUInt32BE(width)
  size.writeUInt32BE(height, 4)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  const rest = [...types, 'IEND'].map((type) => chunk(type, Buffer.alloc(0)))
  return `data:image/png;base64,${Buffer.concat([signature, chunk('IHDR', size), ...rest]).toString('base64')}`
}
const image = (source: string) => `<img src="${source}">`
/**
 * The picture comes out as XML, so the image that went in without an end tag has one afterwards.
 */
const kept = (source: string) => `<img src="${source}"></img>`

// Pages are left without an end tag for the body. In the style sheet, cutting at "}" and taking
// the last two parts around "{" leaves " p" and "color:red", which is why a blank stands before
// the p. In the grid that fills its window, 12rem are 192 pixels, and (440 + 12) / (192 + 12)
// rounds down to 2 columns. Of two pictures of 1024 by 1024 the first one stays; a width of 1025
// is too much even at a height of 1, and an acTL chunk marks a PNG as moving.
test.each([
  ['a heading', '<h1>早</h1>', '<h1>早</h1>'],
  ['a link loses its address', '<a href="https://x.cn" onclick="a()">去</a>', '<span>去</span>'],
  ['what is hidden stays so', '<b hidden>no</b>yes', 'yes'],
  ['markup in texts', '&lt;script&gt;&quot;\u0001\ufffe', '&lt;script&gt;&quot;'],
  [
    'a style fetches nothing',
    '<div style="background:url(//x.cn/a);color:red;position:fixed;width:calc(1px)">a</div>',
    '<div style="color:red">a</div>',
  ],
  [
    'a colour is something to see',
    '<i style="background-color:#fa0"></i>',
    '<i style="background-color:#fa0"></i>',
  ],
  [
    'a style sheet',
    '<style>@import "a"; @media x { p{color:red} } b{background:url(a)} i:hover{color:red}</style>a',
    '<style> p{color:red}</style>a',
  ],
  [
    'a grid that would stop some browsers',
    '<p style="display:grid;grid-template-columns:repeat(9999999,1fr)">a',
    '<p style="display:grid">a</p>',
  ],
  [
    'a grid that fills its window',
    '<p style="grid-template-columns:repeat(auto-fit, minmax(12rem, 1fr))">a',
    '<p style="grid-template-columns:repeat(2, minmax(12rem, 1fr))">a</p>',
  ],
  [
    'a drawing',
    '<svg viewBox="0 0 9 9" onload="a()"><path d="M0 0" fill="url(#a)"/><foreignObject>b</foreignObject></svg>',
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M0 0"></path></svg>',
  ],
  ['a picture', image(png(1024, 1024)) + image(png(1024, 1024)), kept(png(1024, 1024))],
  ['a moving and a huge picture', `${image(png(9, 9, 'acTL'))}${image(png(1025, 1))}a`, 'a'],
  [
    'only a script and a picture from elsewhere',
    '<script>a()</script><img src="https://x.cn/a.png">',
    undefined,
  ],
])('%s', (_, page, body) => expect(bodyOf(`<body>${page}`)).toBe(body))

// The limit counts code points: "a" and 1,799 emojis make 1,800, though they take 3,599 UTF-16
// units. A cut inside the elements may leave one empty paragraph at the end, and of 5,000 nested
// blocks 29 remain, each of them closed again.
test('a page without end is cut, between whole characters, and stays well formed', () => {
  expect(bodyOf(`<body>a${'😀'.repeat(1800)}`)).toBe(`a${'😀'.repeat(1799)}`)
  expect(bodyOf(`<body>${'<p>a</p>'.repeat(2000)}`)).toMatch(/^(<p>a<\/p>){440,}(<p><\/p>)?$/)
  expect(bodyOf(`<body>a${'<div>'.repeat(5000)}b`)).toMatch(/^a(<div>){29}(<\/div>){29}$/)
  expect(sanitizePageToSvg('a'.repeat(200_000))).toBeUndefined()
})

/**
 * The main part can have another name, so that a test can show that it is found through the
 * relations.
 */
const word = (body: string, main = 'word/document.xml') =>
  archiveOf({
    '_rels/.rels': `<Relationships><Relationship Id="a" Type="x/officeDocument" Target="${main}"/></Relationships>`,
    [main]: `<w:document>${body}</w:document>`,
  })
const paragraph = (text: string, style = '') =>
  `<w:p>${style && `<w:pPr><w:pStyle w:val="${style}"/></w:pPr>`}<w:r><w:t>${text}</w:t></w:r></w:p>`

test('the first paragraphs of a text', async () => {
  // "Heading" without a digit is no heading, while an outline level of 0 makes one without a
  // style. The empty paragraph is left out, the tab becomes a blank and the x of the formula is
  // missing, hence "d e". Of 500 characters 240 remain.
  const styled = [
    paragraph('a', 'Heading1'),
    paragraph('b', '标题 2'),
    paragraph('c', 'Heading'),
    '<w:p/>',
    '<w:p><w:pPr><w:outlineLvl w:val="0"/></w:pPr><w:t>d</w:t><w:tab/><m:oMath><m:t>x</m:t></m:oMath><w:t>e</w:t></w:p>',
    paragraph('字'.repeat(500)),
  ]
  expect(await makeDocThumbnail(word(styled.join('')), 'a.DOCX')).toEqual({
    kind: 'word',
    paragraphs: [
      { heading: true, text: 'a' },
      { heading: true, text: 'b' },
      { heading: false, text: 'c' },
      { heading: true, text: 'd e' },
      { heading: false, text: '字'.repeat(240) },
    ],
  })
  // 30 paragraphs are cut to 12, here from a main part with an unusual name.
  const many = await makeDocThumbnail(word(paragraph('a').repeat(30), 'word/text.xml'), 'a.docx')
  expect(many).toMatchObject({ paragraphs: { length: 12 } })
})

test('the corner of a table', async () => {
  // Ten columns and twenty rows go in; six columns and eight rows are expected back.
  const cells = `<c><v>1</v></c>`.repeat(10)
  const bytes = workbookOf({ rows: `<row>${cells}</row>`.repeat(20) })
  const rows = Array.from({ length: 8 }, () => Array(6).fill('1'))
  expect(await makeDocThumbnail(bytes, 'a.xlsx')).toEqual({ kind: 'sheet', name: 'First', rows })
  // A workbook in the old binary format, written by the library itself. The gap between two cells
  // must stay as an empty text, or "2" would move to the wrong column.
  const { utils, write } = await import('@e965/xlsx')
  const book = utils.book_new(utils.aoa_to_sheet([['a', undefined, 2]]), '旧')
  const old = new Uint8Array(write(book, { type: 'array', bookType: 'xls' }))
  expect(await makeDocThumbnail(old, 'a.xls')).toEqual({ kind: 'sheet', name: '旧', rows: [['a', '', '2']] })
  // The new format under the old ending, a foreign ending, a sheet without rows and 5 MiB of zeros
  // give undefined instead of throwing.
  for (const [file, name] of [
    [bytes, 'a.xls'],
    [bytes, 'a.pdf'],
    [workbookOf({ rows: '' }), 'a.xlsx'],
    [new Uint8Array(5 * 1024 * 1024), 'a.docx'],
  ] as const)
    expect(await makeDocThumbnail(file, name)).toBeUndefined()
})

test.each([
  ['letters', 'a'.repeat(9 * 1024 * 1024), '表格内容过于复杂'],
  ['elements in each other', '<a>'.repeat(2 * 1024 * 1024), '不支持的表格 XML'],
  [
    'attributes',
    `<a${Array.from({ length: 500_000 }, (_, name) => ` a${name}=""`).join('')}/>`,
    '不支持的表格 XML',
  ],
])('a text that swells to masses of %s is given up', async (_, content, reason) => {
  // Unlike the unfit files of the test before, these reject with a message of their own, so the
  // two outcomes must stay apart.
  const hostile = word(`<w:p><w:t>${content}</w:t></w:p>`)
  await expect(makeDocThumbnail(hostile, 'a.docx')).rejects.toThrow(reason)
})

// HTML parsing opens unclosed formatting tags again in each later paragraph, so 2,000 tags and
// 2,000 paragraphs would come to about 4 million elements. The ids differ because the HTML
// standard opens at most three equal tags again.
test('a page whose open tags come again in every paragraph is given up', () => {
  const open = Array.from({ length: 2000 }, (_, name) => `<b id=${name}>`).join('')
  expect(() => sanitizePageToSvg(`<p>${open}${'<p>a'.repeat(2000)}`)).toThrow('too many elements')
})

// The fake worker never answers, so a result can come from the abort or from the clock alone.
test('a worker that hangs is ended, and so is one that nobody waits for', async () => {
  const clock = new ManualClock()
  let ended = 0
  const start = () => ({
    postMessage() {},
    terminate: () => ended++,
    onmessage: null,
    onmessageerror: null,
    onerror: null,
  })
  const stop = new AbortController()
  const read = () => readDocThumbnail({ name: 'a.html', bytes: new Uint8Array(1) }, stop.signal, clock, start)
  // Both share one signal, so a single abort ends two workers before the clock has moved.
  const [late, unwanted] = [read(), read()]
  stop.abort()
  expect([await unwanted, ended]).toEqual([undefined, 2])
  const hangs = readDocThumbnail(
    { name: 'a', bytes: new Uint8Array(1) },
    new AbortController().signal,
    clock,
    start,
  )
  // Five seconds end the third worker, whose signal is never aborted. The count of 3 also shows
  // that the two aborted ones aren't ended a second time.
  await clock.advance(5000)
  expect([await late, await hangs, ended]).toEqual([undefined, undefined, 3])
})
