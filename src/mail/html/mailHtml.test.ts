/*
 * Checks the whole path of a mail's HTML: cleaning, numbered placeholders for remote pictures,
 * putting loaded pictures back, and the plain text made from the result. Most cases compare exact
 * strings, so a change in how tags or attributes are written shows up here too. The speed cases
 * guard against work that grows faster than the mail.
 */
import { describe, expect, test } from 'vitest'
import { workTime } from '#shared/testWorkTime.ts'
import { everydayTexts } from '#shared/text/gallery/everydayTexts.ts'
import { cleanMailHtml } from './cleanMailHtml.ts'
import { htmlToPlainText } from './htmlToPlainText.ts'
import { loadRemoteImage } from './loadRemoteImage.ts'
import { injectLoadedImages, prepareMailHtml } from './prepareMailHtml.ts'

const remote = 'https://img.example.org'

// Harmless markup has to come out character for character, with entities such as `&nbsp;` as they
// were written. Words like `online=5` are text here, so the rule for event attributes must not
// touch them.
test.each([
  ['ordinary words and tables', '<table width="600"><tr><td align="left">a &nbsp;b &lt; c</td></tr></table>'],
  ['words that look like code', '<p>limit online=5, onset = "late"</p>'],
  ['a header, which is no head', '<header>Hello</header>'],
  ['its own pictures', '<img src="data:image/png;base64,AAAA" alt="A &amp; B">'],
])('%s stay', (_, html) => expect(cleanMailHtml(html)).toBe(html))

// An element without its closing tag loses only the tag: in `Hi <select><option>there` no end is
// found, so reading goes on right behind each tag and "there" stays. The hidden background shows
// why escapes are undone first: `\75r\l(\2f\2fx.org)` becomes `url(//x.org)`, which the pattern
// for remote addresses then turns into `none`.
test.each([
  ['a script put together from halves', '<scr<script></script>ipt>alert(1)</script>.', 'ipt>alert(1).'],
  ['a style', '<style>p { color: red }</style>', ''],
  ['what moves', '<marquee>Hi</marquee><details><summary>a</summary>b</details>', 'Hiab'],
  ['what a form asks for', '<form action="x"><input name="password"></form>Hi', 'Hi'],
  ['a select that never ends', 'Hi <select><option>there', 'Hi there'],
  ['a title that never ends', '<title>Hi <b>there</b>', 'Hi <b>there</b>'],
  ['an svg with an open style', '<svg><style></svg><p>Hi</p>', '<p>Hi</p>'],
  ['what an event does', '<p onclick="a()" ON-x=b title=c>Hi</p>', '<p title="c">Hi</p>'],
  [
    'a remote background',
    `<p style='background: url("${remote}/a.png")'>Hi</p>`,
    '<p style="background: none">Hi</p>',
  ],
  ['one that is hidden', `<p style="a: \\75r\\l(\\2f\\2fx.org)">Hi</p>`, '<p style="a: none">Hi</p>'],
  ['the picture behind a table', `<table background="//x.org/a.png"></table>`, '<table></table>'],
  ['a comment', 'a<!-- <img src=x> -->b', 'ab'],
])('%s goes', (_, html, clean) => expect(cleanMailHtml(html)).toBe(clean))

// Blanks and control characters are taken out before the scheme is judged, so neither a tab nor
// its entity splits "javascript". A refused address costs only the attribute; the link stays, and
// `_top` gives way to `_blank` either way.
test.each([
  ['java\tscript:alert(1)', false],
  ['java&#9;script:alert(1)', false],
  ['\u0001VBScript:x', false],
  ['data:text/html,x', false],
  ['https://example.org/?a=1&amp;b=2', true],
  ['mailto:ann@example.org', true],
])('a link to %j stays: %s', (href, stays) =>
  expect(cleanMailHtml(`<a target="_top" href="${href}">Hi</a>`)).toBe(
    `<a${stays ? ` href="${href}"` : ''} target="_blank">Hi</a>`,
  ),
)

test('of boxes in boxes only the outer ones are kept, and all that is in them', () => {
  // Cells and rows without closing tags end one another, so 300 rows stay three elements deep.
  // Were they nested instead, they would run into the limit of 200.
  const row = '<tr><td>a<td>b'
  const letter = `<table>${row.repeat(300)}</table>`
  expect(cleanMailHtml(letter)).toBe(letter)
  // The first 200 boxes are kept and 700 are left out. The first 700 closing tags use up that
  // count, so the last 200 close the kept boxes and the paragraph stands outside them.
  const boxes = cleanMailHtml(`${'<div>'.repeat(900)}Hi${'</div>'.repeat(900)}<p>Bye</p>`)
  expect(boxes).toBe(`${'<div>'.repeat(200)}Hi${'</div>'.repeat(200)}<p>Bye</p>`)
})

const lines = (text: string) => text.replaceAll('\n', '<br>').replaceAll('&&', '&amp;&amp;')

// The line breaks of the source around the paragraph must add nothing to the text.
test.each(everydayTexts)('%j is quoted as it was written', (text) => {
  const { html } = prepareMailHtml(`<div>\r\n<p class="Text">${lines(text)}</p>\r\n</div>`)
  expect(htmlToPlainText(html)).toBe(text)
})

// The first cell of a row adds no tab, and each further one adds one even if empty: "梨", an empty
// cell and "8" give `梨\t\t8`. An empty corner keeps its tab, because only blanks and line breaks
// are cut from the beginning. In the list, `start` gives 301, `value` sets 305, and the next item
// counts on to 306.
test.each([
  [
    'cells in one line, whatever they are made of',
    `<p>报价：</p>\r\n<table>\r\n<tr>\r\n<td>\r\n<p>苹果</p>\r\n</td>\r\n<td><p>5</p></td><td>30</td></tr>
     <tr><td>梨<td></td><td>8</tr></table><p>谢谢</p>`,
    '报价：\n苹果\t5\t30\n梨\t\t8\n谢谢',
  ],
  [
    'an empty corner',
    '<table><tr><th></th><th>五月</th></tr><tr><td>店</td><td>82</td></tr></table>',
    '\t五月\n店\t82',
  ],
  [
    'what begins a line of its own',
    '<div dir="ltr">合计 500<div>1200 已付</div><div><br></div><ol><li><p>3</p></li></ol>4<hr>5</div>',
    '合计 500\n1200 已付\n\n1. 3\n4\n5',
  ],
  ['prices and powers', '<s>100</s>80 元，10<sup>2</sup>，1<sup>st</sup>', '~~100~~80 元，10^2，1st'],
  ['no cell without words at the end', '<table><tr><td>a<td></td></table>b', 'a\nb'],
  ['a letter in a table', '<table><tr><td><p>a</p><p>b</p></td></tr></table>', 'a\nb'],
  ['where a link leads', '<a href="https://a.example/1">点这里</a>报名', '点这里 <https://a.example/1>报名'],
  [
    'a link that says so',
    '<a href="https://a.example/">a.example</a>, <a href="mailto:b@c.de">b@c.de</a>',
    'a.example, b@c.de',
  ],
  [
    'the numbers of a list',
    '<ol start="301"><li>张三</li><li value="305">李四<li>王五</ol>',
    '301. 张三\n305. 李四\n306. 王五',
  ],
  ['lines of the source that are none', '<p>we would\r\n like</p>', 'we would like'],
  [
    'lines that were laid out',
    '<pre>a\n  b</pre><div style="white-space: pre-wrap">c\nd</div>',
    'a\n  b\nc\nd',
  ],
])('a mail’s text keeps %s', (_, html, text) =>
  expect(htmlToPlainText(prepareMailHtml(html).html)).toBe(text),
)

test.each([
  ['selects', '<select>'],
  ['styles', '<style>'],
  ['ends without an end', '</svg '],
  ['attributes', '<div><b '],
  ['addresses in styles', '<p style="url(//'],
  ['marks of pictures', '<span data-phone-image="0">'],
  ['lines', '<br>'],
  ['cells', '<tr><td>'],
  ['links', '<a href="https://a.example">'],
])('2 MB of %s are read in a moment', (_, piece) => {
  // `repeat` drops the fraction: seven characters of `<style>` go 299,593 times into 2,097,152.
  const html = `Hi${piece.repeat(2_097_152 / piece.length)}`
  const begun = workTime()
  const { html: prepared } = prepareMailHtml(html)
  // Cleans the prepared mail a second time, so that pass counts towards the limit as well.
  injectLoadedImages(prepared, [], new Map())
  htmlToPlainText(prepared)
  expect(prepared).toMatch(/^Hi/)
  expect(workTime() - begun).toBeLessThan(5000)
})

describe('the pictures of a mail', () => {
  test('are listed once each, and come where they belong', () => {
    const image = `<img src="${remote}/a.png" alt="A" onerror="x()">`
    // A mark that came with the mail is removed; otherwise this span would be taken for the place
    // of picture 0.
    const forged = '<span data-phone-image="0">forged</span>'
    const { html, ...rest } = prepareMailHtml(`${forged}${image}${image}<img src="cid:1">`)
    // Both tags share number 0, so `blockedRemote` counts addresses and not tags. The `cid:`
    // picture gets a placeholder without a number, which nothing can fill later.
    expect(rest).toEqual({ remoteUrls: [`${remote}/a.png`], blockedRemote: 1, phoneImages: true })
    expect(html).not.toContain(remote)
    const loaded = new Map([[`${remote}/a.png`, 'data:image/png;base64,AAAA']])
    const page = injectLoadedImages(html, rest.remoteUrls, loaded)
    expect(page.match(/<img src="data:image\/png;base64,AAAA" alt="A">/g)).toHaveLength(2)
    expect(page).toContain('<span>forged</span>')
    expect(page).toContain('🖼 图片已拦截')
    // Placeholders say nothing in the text, while the forged span, without its mark, is read like
    // other words.
    expect(htmlToPlainText(`<p>Hi&nbsp;&amp;</p>${html}`)).toBe('Hi &\nforged')
  })

  test('stay away for good from the 101st on', () => {
    const images = Array.from({ length: 101 }, (_, at) => `<img src="${remote}/${at}">`).join('')
    const { html, remoteUrls } = prepareMailHtml(images)
    expect(remoteUrls).toHaveLength(100)
    // Numbers run from 0 to 99. The 101st picture still shows a placeholder, but without a mark no
    // loaded picture can take its place.
    expect(html.match(/data-phone-image/g)).toHaveLength(100)
    expect(html.match(/图片已拦截/g)).toHaveLength(101)
  })

  // Begins with the signature of a PNG; the loader decodes 16 characters, which are 12 bytes, and
  // compares the kind they show with the declared one.
  const png = btoa('\x89PNG\r\n\x1a\n and more')
  // The quote in the fourth case matters because the address is later written into `src="…"` as it
  // is. In the last one the prefix adds 22 characters, which makes 2,800,022 and passes the limit.
  test.each([
    ['what it says', `data:image/png;base64,${png}`, undefined],
    ['another kind', `data:image/jpeg;base64,${png}`, 'Invalid image content'],
    ['no picture', 'data:text/html;base64,AAAA', 'Invalid image response'],
    ['a way out of its place', `data:image/png;base64,${png}"onload=x`, 'Invalid image response'],
    ['too large', `data:image/png;base64,${png.padEnd(2_800_000, 'A')}`, 'Invalid image response'],
  ])('a fetched one is %s', async (_, dataUrl, failure) => {
    const loading = loadRemoteImage(remote, { remoteImage: async () => ({ dataUrl }) })
    if (failure) await expect(loading).rejects.toThrow(failure)
    else expect(await loading).toBe(dataUrl)
  })
})
