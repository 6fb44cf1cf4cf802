/*
 * Runs the preview in a real browser on files built in memory, and judges it by what is on the
 * page: texts, pixels, computed styles and requests. Most tests render the whole screen through
 * open; those about slow PDF pages drive PagePainter directly, since there they can pass a clock
 * or a limit of steps. Word documents are looked for in a shadow root, and a web page reports back
 * by messages.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { AssistantMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { ManualClock } from '#platform/manualClock.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { archiveOf } from './archive/testArchive.ts'
import { FilePreviewScreen } from './FilePreviewScreen.tsx'
import { DocumentViewerProvider } from './host/DocumentViewerProvider.tsx'
import { openPdf } from './pdf/openPdf.ts'
import { PagePainter } from './pdf/PagePainter.ts'
import { formsPdf, picturePdf, testPdf } from './testPdf.ts'

beforeEach(() => setLocale('zh'))

/**
 * The content becomes the file that load gives, while size is 0 whatever its length. The props in
 * more come last, so a test can replace the others or add some, such as onSave.
 */
const open = (name: string, content: BlobPart, more: object = {}) =>
  render(
    <FilePreviewScreen
      name={name}
      size={0}
      load={async () => new Blob([content])}
      onClose={() => {}}
      {...more}
    />,
  )

/**
 * An untouched pixel of a canvas is 0, 0, 0, 0: its red alone would pass for black, so alpha
 * counts too. Red is enough because the test files draw in black.
 */
const isDark = ([red = 255, , , alpha = 0]: Uint8ClampedArray) => red < 128 && alpha > 128

/** Whether anything but paper can be seen in the picture of a page. */
function isWrittenOn(canvas: HTMLCanvasElement) {
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  for (let at = 0; at < data.length; at += 4) if (isDark(data.slice(at, at + 4))) return true
  return false
}

test('a PDF shows Chinese texts whose fonts it doesn’t bring, and only the pages in reach', async () => {
  await open('发票.pdf', testPdf('增值税发票', 30))
  await expect.poll(() => document.querySelectorAll('canvas').length).toBeGreaterThan(0)
  // This looks only once, right after a canvas has turned up, so a canvas must not enter the page
  // before it is painted.
  expect(isWrittenOn(document.querySelector('canvas')!)).toBe(true)
  const pages = page.getByRole('list', { name: '30 页' })
  await expect.element(pages).toBeVisible()
  // The picture tells nothing to somebody who has the screen read out.
  await expect.element(pages.getByRole('paragraph').first()).toHaveTextContent('增值税发票')
  expect(document.querySelectorAll('canvas').length).toBeLessThan(5)
})

test('a giant picture in a small PDF is left out, and a page that takes too long is given up', async () => {
  const darkness = async (side: number) => {
    const { unmount } = await open('a.pdf', picturePdf(side))
    await expect.poll(() => document.querySelector('canvas')).not.toBeNull()
    const isDark = isWrittenOn(document.querySelector('canvas')!)
    // Without this, the next call would find the canvas of the previous file.
    await unmount()
    return isDark
  }
  // 9000 × 9000 grey pixels are 81,000,000 bytes once unpacked, so the size of the file gives no
  // hint of what it costs.
  expect(picturePdf(9000).size).toBeLessThan(3000)
  // The files are opened one after the other. 7200 × 7200 is 51,840,000 pixels and is drawn;
  // 81,000,000 are too many, and the page comes without its picture.
  expect([await darkness(7200), await darkness(9000)]).toEqual([true, false])

  const clock = new ManualClock()
  const restart = vi.fn()
  const endless = {
    pageCount: 1,
    page: () => new Promise<never>(() => {}),
    inTurn: oneAfterAnother(),
    restart,
  }
  const painting = new PagePainter(endless, 1, document.body, clock).paint({ width: 300, zoom: 1 })
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes. No real time has to pass, as the clock is advanced by hand.
  await Promise.all([expect(painting).rejects.toThrow('解析超时'), clock.advance(30_000)])
  expect(restart).toHaveBeenCalledOnce()
})

test('a page whose forms draw forms ends after so many steps, and the next one is drawn', async () => {
  // Four levels end in 10 × 10 × 10 = 1000 squares, and the forms on the way there come on top, so
  // 1000 steps run out while 10,000 suffice.
  const { opened, close } = openPdf(formsPdf(4))
  onTestFinished(close)
  const pdf = await opened
  const paint = (limit: number) =>
    new PagePainter(pdf, 1, document.createElement('div'), undefined, limit).paint({ width: 300, zoom: 1 })
  // The first is expected to reject, which must not hide the result of the second, painted from
  // the same document.
  const [endless, whole] = await Promise.allSettled([paint(1000), paint(10_000)])
  expect(endless).toMatchObject({ reason: { message: '解析超时' } })
  expect(whole.status).toBe('fulfilled')
})

test('a pattern whose forms draw forms doesn’t hold up the page, and others are drawn', async () => {
  const draw = async (levels: number) => {
    const { opened, close } = openPdf(formsPdf(levels, { inPattern: true }))
    onTestFinished(close)
    const box = document.body.appendChild(document.createElement('div'))
    onTestFinished(() => box.remove())
    await new PagePainter(await opened, 1, box).paint({ width: 300, zoom: 1 })
    return isWrittenOn(box.querySelector('canvas')!)
  }
  // Three levels make 100 squares and are drawn. Six make 100,000: the pattern is missing, but the
  // page is still finished, as a rejection would fail the test.
  expect([await draw(3), await draw(6)]).toEqual([true, false])
})

test('after a page that took too long the file is read anew, and the next one is drawn', async () => {
  const { opened, close } = openPdf(formsPdf(9, { inPattern: true }))
  onTestFinished(close)
  const pdf = await opened
  const clock = new ManualClock()
  const endless = new PagePainter(pdf, 1, document.createElement('div'), clock).paint({ width: 300, zoom: 1 })
  await Promise.all([expect(endless).rejects.toThrow('解析超时'), clock.advance(30_000)])
  // The same object must still answer after the failure; 595 is the width in the page's MediaBox,
  // seen at scale 1.
  expect((await pdf.page(1)).getViewport({ scale: 1 }).width).toBe(595)
})

// Each row breaks in its own way: a PDF header without a body, no ZIP at all, and a text that at
// least begins with PK, as ZIP files do.
test.each([
  ['a.pdf', '%PDF-1.7 and nothing more', '这个文件打不开,可能已经损坏'],
  ['a.docx', 'no archive', '这个文件打不开,可能已经损坏'],
  ['a.xlsx', 'PK no archive either', '这个文件打不开,可能已经损坏'],
])('a broken %s says so and can be opened elsewhere', async (name, content, text) => {
  const onSave = vi.fn()
  await open(name, content, { onSave })
  await expect.element(page.getByRole('alert')).toHaveTextContent(text)
  await page.getByRole('button', { name: '用其他应用打开' }).click()
  expect(onSave).toHaveBeenCalledOnce()
})

/**
 * Packs a small Word file: the types, the relationship that leads to the document, and the
 * document itself. The prefixes are declared here for the body to use. Parts in more are added, or
 * replace one of the same path.
 */
const wordFile = (body: string, more: Record<string, string> = {}) =>
  archiveOf({
    '[Content_Types].xml': '<Types/>',
    '_rels/.rels':
      '<Relationships><Relationship Id="r1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>',
    'word/document.xml': `<w:document xmlns:w="w" xmlns:v="v" xmlns:r="r" xmlns:a="a" xmlns:wp="wp" xmlns:pic="pic"><w:body>${body}</w:body></w:document>`,
    ...more,
  })

test('a Word file neither restyles the app nor calls anybody', async () => {
  // An address of the app's own origin, to be found by its name among the resource timings. The
  // number behind the question mark tells which spot made a call.
  const place = `${location.origin}/stolen`
  // Tries several ways out of the document: a colour that ends its CSS rule and begins others,
  // shapes with addresses in their styles, a link, and a picture kept elsewhere.
  const hostile = `
    <w:p><w:r><w:t>Report</w:t></w:r></w:p>
    <w:p><w:r><w:rPr><w:color w:val="red} header{display:none} *{background:url(${place}?1)"/></w:rPr><w:t>red</w:t></w:r></w:p>
    <w:p><w:r><w:pict><v:rect style="width:9pt;height:9pt;background:url(${place}?2)" fillcolor="url(${place}?3#a)"/></w:pict></w:r></w:p>
    <w:p><w:hyperlink r:id="l"><w:r><w:t>away</w:t></w:r></w:hyperlink></w:p>
    <w:p><w:r><w:drawing><wp:inline><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="i"/></pic:blipFill><pic:spPr/></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`
  const relations = `<Relationships><Relationship Id="l" Target="${place}?4" TargetMode="External"/><Relationship Id="i" Target="${place}?5" TargetMode="External"/></Relationships>`
  const styles = `<w:styles xmlns:w="w"><w:style w:type="paragraph" w:styleId="a"><w:rPr><w:color w:val="red} header{display:none} :host{position:fixed !important;inset:0;z-index:9999} *{background:url(${place}?6)"/></w:rPr></w:style></w:styles>`
  const types = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles'
  // Only the first closing tag is replaced, which is the one of Relationships, as the entries
  // before it close themselves; so the styles become one more entry.
  await open(
    'a.docx',
    wordFile(hostile, {
      'word/_rels/document.xml.rels': relations.replace(
        '</',
        `<Relationship Id="s" Type="${types}" Target="styles.xml"/></`,
      ),
      'word/styles.xml': styles,
    }),
  )
  await expect.element(page.getByText('Report')).toBeVisible()
  await expect.element(page.getByRole('heading', { name: 'a.docx' })).toBeVisible()
  // The point lies in the app's header, which must be neither hidden nor covered by the document.
  expect(document.elementFromPoint(100, 20)?.closest('header')).not.toBeNull()
  // That nothing is fetched can't be polled for, so requests get some time to appear first.
  await new Promise((resolve) => setTimeout(resolve, 300))
  // A name that ends in null would come from a missing address that was written out as text.
  const called = performance.getEntriesByType('resource').filter(({ name }) => /stolen|null$/.test(name))
  expect(called).toEqual([])
  // The document lives in a shadow root, which document.querySelector doesn't look into, so its
  // host is sought among the divs.
  const { shadowRoot } = [...document.querySelectorAll('div')].find((element) => element.shadowRoot)!
  expect(shadowRoot!.innerHTML).toContain('away')
  expect(shadowRoot!.innerHTML).not.toContain('stolen')
})

test('a Word file with a page of the web in it shows its own words, and says where that page would be', async () => {
  const chunk =
    '<Relationship Id="c" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/aFChunk" Target="a.mht"/>'
  const body = '<w:p><w:r><w:t>会议纪要</w:t></w:r></w:p><w:altChunk r:id="c"/>'
  const parts = {
    'word/_rels/document.xml.rels': `<Relationships>${chunk}</Relationships>`,
    'word/a.mht': 'a page',
  }
  await open('a.docx', wordFile(body, parts))
  await expect.element(page.getByText('会议纪要')).toBeVisible()
  await expect.element(page.getByText('这种格式在这里看不了，请用其他应用打开')).toBeVisible()
})

test('a Word file shows pinyin above its letters', async () => {
  const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
  // The file holds the reading before its base, while HTML wants the base first, so the order has
  // to be turned round: 学汉hàn字, not 学hàn汉字.
  const ruby = `<w:ruby><w:rt>${run('hàn')}</w:rt><w:rubyBase>${run('汉')}</w:rubyBase></w:ruby>`
  await open('a.docx', wordFile(`<w:p>${run('学')}<w:r>${ruby}</w:r>${run('字')}</w:p>`))
  await expect.element(page.getByText('字')).toBeVisible()
  const { shadowRoot } = [...document.querySelectorAll('div')].find((element) => element.shadowRoot)!
  expect(shadowRoot!.querySelector('p')!.textContent).toBe('学汉hàn字')
  expect(shadowRoot!.querySelector('ruby > rt')!.textContent).toBe('hàn')
})

test('a Word file: lists begin with their own number, boxes keep their words, and a picture over the text has a place', async () => {
  // Ids follow the order of the arguments: a.png becomes r0, to which the picture refers, and
  // numbering.xml becomes r1.
  const relations = (...all: string[]) =>
    `<Relationships>${all.map((target, at) => `<Relationship Id="r${at}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${target.includes('png') ? 'image' : 'numbering'}" Target="${target}"/>`).join('')}</Relationships>`
  // Anchored with wrapNone, the picture lies over the text and takes no room in the line. 900,000
  // EMU, at 360,000 to the centimetre, are 2.5 cm.
  const picture =
    '<w:drawing><wp:anchor><wp:extent cx="900000" cy="900000"/><wp:wrapNone/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="r0"/></pic:blipFill><pic:spPr><a:xfrm><a:ext cx="900000" cy="900000"/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing>'
  const box =
    '<w:pict><v:rect><v:textbox><w:txbxContent><w:p><w:r xmlns:n="n"><w:t n:a="">boxed</w:t></w:r></w:p></w:txbxContent></v:textbox></v:rect></w:pict>'
  await open(
    'a.docx',
    wordFile(
      `<w:p xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="2"/></w:numPr></w:pPr><w:r><w:t>seventh</w:t></w:r></w:p><w:p><w:r>${picture}${box}</w:r></w:p>`,
      {
        'word/_rels/document.xml.rels': relations('a.png', 'numbering.xml'),
        'word/a.png': 'a picture',
        'word/numbering.xml':
          '<w:numbering xmlns:w="w"><w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="2"><w:abstractNumId w:val="1"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="7"/></w:lvlOverride></w:num></w:numbering>',
      },
    ),
  )
  await expect.element(page.getByText('boxed')).toBeVisible()
  const { shadowRoot } = [...document.querySelectorAll('div')].find((element) => element.shadowRoot)!
  expect(shadowRoot!.querySelector('img')!.parentElement!.style.width).not.toBe('0px')
  // The startOverride of 7 wins over the 1 of the abstract list. The counter is set to 6, as it is
  // raised by one before it is shown.
  expect(getComputedStyle(shadowRoot!.querySelector('p')!).counterReset).toBe('docx-num-2-0 6')
})

test('a broad table of a Word file fades out where it goes on', async () => {
  const table = (...cells: string[]) =>
    `<w:tbl><w:tr>${cells.map((text) => `<w:tc><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`).join('')}</w:tr></w:tbl>`
  await open('a.docx', wordFile(table('合计') + table(...Array(40).fill('¥98,000.50'))))
  await expect.element(page.getByText('合计')).toBeVisible()
  const { shadowRoot } = [...document.querySelectorAll('div')].find((element) => element.shadowRoot)!
  const faded = () =>
    [...shadowRoot!.querySelectorAll('table')].map((table) => getComputedStyle(table).maskImage !== 'none')
  await expect.poll(faded).toEqual([false, true])
})

test('a stamp of a Word file stands in sight, also where it lay beside the text', async () => {
  const shape =
    '<v:shape style="position:absolute;margin-left:255pt;width:90pt;height:90pt"><v:imagedata id="r0"/></v:shape>'
  await open(
    '合同.docx',
    wordFile(`<w:p><w:r><w:pict>${shape}</w:pict></w:r><w:r><w:t>盖章</w:t></w:r></w:p>`),
  )
  await expect.element(page.getByText('盖章')).toBeVisible()
  const { shadowRoot } = [...document.querySelectorAll('div')].find((element) => element.shadowRoot)!
  // 255pt are 340 CSS pixels, so with its margin kept the stamp, 120 pixels wide, would end at 460
  // or beyond. Less than 200 means that the margin is gone.
  expect(shadowRoot!.querySelector('svg')!.getBoundingClientRect().right).toBeLessThan(200)
})

/** A browser that has played a touch screen finds no mouse any more, so only the styles see a phone. */
function takeMouseAway() {
  const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules])
  for (const rule of rules) {
    if (!(rule instanceof CSSMediaRule) || rule.conditionText !== '(hover: hover)') continue
    rule.media.mediaText = 'not all'
    // The stylesheets outlast the test, so the condition has to be put back for those that follow.
    onTestFinished(() => {
      rule.media.mediaText = '(hover: hover)'
    })
  }
}

test('on a phone, a broad sheet fades out where it goes on', async () => {
  // The quotes keep the comma of 15,000.00 inside its cell, so the first row has nine columns and
  // not eighteen.
  await open('a.csv', `${Array(9).fill('"¥15,000.00"').join()}\n1,2`)
  await expect.element(page.getByRole('row').first()).toBeVisible()
  takeMouseAway()
  const viewport = document.querySelector('table')!.closest('[data-kind]')!
  // Names the sides that fade. An unset property parses to NaN, which isn't greater than 0, and
  // without a mask the lengths have no effect.
  const fades = () => {
    const style = getComputedStyle(viewport)
    const sides = ['--left', '--right'].filter((side) => Number.parseFloat(style.getPropertyValue(side)) > 0)
    return style.maskImage === 'none' ? [] : sides
  }
  await expect.poll(fades).toEqual(['--right'])
  // The browser cuts 9999 down to the furthest position, where nothing is left on the right.
  viewport.scrollLeft = 9999
  await expect.poll(fades).toEqual(['--left'])
})

test('a workbook: sheets, and zoom by buttons and keys', async () => {
  const { utils, write } = await import('@e965/xlsx')
  const book = utils.book_new(utils.aoa_to_sheet([['Name'], ['first']]), 'One')
  utils.book_append_sheet(book, utils.aoa_to_sheet([['second']]), 'Two')
  await open('a.xlsx', write(book, { type: 'array', bookType: 'xlsx' }))
  await expect.element(page.getByRole('row', { name: '2 first' })).toBeVisible()
  await page.getByRole('tab', { name: 'Two' }).click()
  await expect.element(page.getByRole('row', { name: '1 second' })).toBeVisible()

  const width = () => document.querySelector('table')!.getBoundingClientRect().width
  const before = width()
  // Five presses give 305%, which is 1.25 to the power of 5, or about 3.05.
  for (let press = 0; press < 5; press++) await page.getByRole('button', { name: '放大' }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('305%')
  await expect.poll(() => width() / before).toBeCloseTo(3.05, 1)
  await userEvent.keyboard('0')
  await expect.poll(() => width() / before).toBeCloseTo(1, 1)
})

test('a broad table says that its last columns aren’t shown', async () => {
  // The first row has 95 cells, so 35 of them are cut off, while both rows fit and must not be
  // mentioned.
  await open('a.csv', `${Array.from({ length: 95 }, (_, day) => day).join()}\n1,2`)
  await expect.element(page.getByText('表格较大,只显示了前 60 列 · 共 95 列')).toBeVisible()
  await expect.element(page.getByText(/前 2 行/)).not.toBeInTheDocument()
})

test('a web page runs its scripts, shows its own pictures and reaches nothing else', async () => {
  const place = `${location.origin}/stolen-by-page`
  const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')}`
  // The page runs two frames down, so parent.parent is the window of this test. The stray end of
  // an iframe, quote and entity would garble the page if it were put into markup unescaped. The
  // link has to jump past 3000 pixels of nothing for the scroll to be reported.
  const html = `<!DOCTYPE html><title>x</title>
    <script>function tell(what) { parent.parent.postMessage(what, '*') }</script>
    <img src="${picture}" onload="tell('picture')">
    <a id="l" href="#part2">go</a><div style="height:3000px"></div><p id="part2">end</p></iframe>"&amp;
    <script>
      tell('origin ' + origin)
      fetch('${place}').catch(() => tell('no network'))
      try { parent.document } catch { tell('no parent') }
      addEventListener('scroll', () => { if (scrollY > 1000) tell('scrolled') })
      l.click()
    </script>`
  const told: unknown[] = []
  const listener = ({ data }: MessageEvent) => told.push(data)
  window.addEventListener('message', listener)
  await open('a.HTML', html)
  // Reports may come in any order, with others among them, so only their presence counts. An
  // origin of null is opaque, which is why the page can't look into its parent.
  await expect
    .poll(() => told)
    .toEqual(expect.arrayContaining(['origin null', 'picture', 'no network', 'no parent', 'scrolled']))
  window.removeEventListener('message', listener)
})

test('Back closes the page, and what happens on it doesn’t reach the one below', async () => {
  const below = vi.fn()
  const onClose = vi.fn()
  // React hands events up its own tree, also out of portals, so a listener around the screen would
  // hear the clicks unless they are stopped.
  await render(
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens
    // biome-ignore lint/a11y/useKeyWithClickEvents: only listens
    <div onClick={below} onTouchStart={below}>
      <FilePreviewScreen name="a.txt" size={0} load={async () => new Blob(['hello'])} onClose={onClose} />
    </div>,
  )
  await page.getByText('hello').click()
  expect(below).not.toHaveBeenCalled()
  // True says that the Back press was taken. The mock onClose unmounts nothing, so the screen is
  // still there for the button, and one call each makes two.
  expect(dispatchBack()).toBe(true)
  await page.getByRole('button', { name: '返回' }).first().click()
  expect(onClose).toHaveBeenCalledTimes(2)
})

test('a document of the computer opens from a reply, and stays with its conversation', async () => {
  const blob = vi.fn(async (_path: string, _maxBytes: number) => new Blob(['# Plan']))
  const save = vi.fn(async () => {})
  const host = { blob, save, share: vi.fn(), stat: vi.fn(), keyOf: vi.fn() }
  const conversation = (scope: string, active = true) => (
    <DocumentViewerProvider host={host} scope={scope} active={active}>
      <AssistantMarkdown text="[the plan](/home/me/plan.md)" />
    </DocumentViewerProvider>
  )
  const { rerender } = await render(conversation('a'))
  const dialog = page.getByRole('dialog', { name: 'plan.md' })
  await page.getByRole('button', { name: 'the plan' }).click()
  await expect.element(dialog.getByRole('heading', { name: 'Plan', exact: true })).toBeVisible()
  // Only the path and the limit are compared, here 20 × 1024 × 1024 = 20,971,520 bytes; further
  // arguments are left open.
  expect(blob.mock.lastCall?.slice(0, 2)).toEqual(['/home/me/plan.md', 20 * 1024 * 1024])

  await rerender(conversation('b'))
  await expect.element(dialog).not.toBeInTheDocument()
  // Leaving closes the document for good: coming back must not open it again.
  await rerender(conversation('a'))
  await expect.element(dialog).not.toBeInTheDocument()

  await page.getByRole('button', { name: 'the plan' }).click()
  // Saving hands over the path, not the bytes that were loaded, and closes the dialog.
  await dialog.getByRole('button', { name: '保存' }).click()
  expect(save).toHaveBeenCalledWith('/home/me/plan.md')
  await expect.element(dialog).not.toBeInTheDocument()
})
