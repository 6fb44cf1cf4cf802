/*
 * Tests where a bare address ends, at three levels: the functions that measure it, the Markdown
 * tree after the transform, and the list of addresses taken from a text.
 */
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { describe, expect, test } from 'vitest'
import { remarkAutolinkBoundary } from './autolinkBoundary.ts'
import { autolinkEnd, closingEmphasisIndex, extractLinkUrls } from './autolinks.ts'

const url = 'https://a.example/x'

// The index counts from the start of the address, which has 19 characters. One backslash escapes
// the opening marks and gives -1; two are a backslash of their own, so the emphasis counts.
test.each([
  [`**看 ${url}**。`, url.length],
  [`**看 ${url}**后`, url.length],
  [`**看 ${url}**x`, -1],
  [`*看 ${url}**`, -1],
  [`~~看 ${url}~~`, url.length],
  [`~看 ${url}~`, -1],
  [`\\**看 ${url}**`, -1],
  [`\\\\**看 ${url}**`, url.length],
  [`** 看 ${url}**`, -1],
  [`**。${url}**`, -1],
  [`**${url}**`, url.length],
  [`****看 ${url}****`, -1],
  [`**a [看 ${url}**`, -1],
  [`看 ${url}**`, -1],
])('emphasis around the address in %j closes at %d', (source, index) => {
  // The address is handed over with all that follows it, as the function has to find the closing
  // marks in there.
  const start = source.indexOf('https')
  expect(closingEmphasisIndex(source, start, source.slice(start))).toBe(index)
})

// In the third row the marks before the bracket have an equal run behind it, so all 26 characters
// stay. In the fourth the later run is shorter, and the address is cut at 21.
test.each([
  [`${url}，再看`, url.length],
  [`${url}`, url.length],
  [`${url}**（注）**`, `${url}**（注）**`.length],
  [`${url}**（注）*`, `${url}**`.length],
])('the address in %j has %d characters', (text, length) => expect(autolinkEnd(text, 0, text)).toBe(length))

describe('the links of a rendered text', () => {
  // With `singleTilde` off, one "~" is plain text to the parser too, which agrees with the row
  // above that gives -1 for it.
  const processor = unified()
    .use(remarkParse)
    .use(remarkGfm, { singleTilde: false })
    .use(remarkAutolinkBoundary)

  type Node = { type: string; url?: string; value?: string; children?: Node[] }
  // Draws a link as <target|text> and bold or struck text in braces. Inline code shows its bare
  // value, without backticks.
  const outline = (node: Node): string => {
    const inner = node.value ?? (node.children ?? []).map(outline).join('')
    if (node.type === 'link') return `<${node.url}|${inner}>`
    return node.type === 'strong' || node.type === 'delete' ? `{${inner}}` : inner
  }
  // The source goes in twice: the transform cuts it by the offsets of the parsed tree, so both
  // must come from the same text.
  const rendered = (source: string) => outline(processor.runSync(processor.parse(source), source) as Node)

  test.each([
    [`**看 ${url}**。好`, `{看 <${url}|${url}>}。好`],
    [`见 ${url}，${url}/2。`, `见 <${url}|${url}>，<${url}/2|${url}/2>。`],
    [`~~旧 ${url}~~。`, `{旧 <${url}|${url}>}。`],
    [`[a](${url}) **b**`, `<${url}|a> {b}`],
    [`\`${url}，\``, `${url}，`],
    [`点${url}～`, `点<${url}|${url}>～`],
    ['看 www.a.example/x，**好**', '看 <http://www.a.example/x|www.a.example/x>，{好}'],
    [`打开“${url}”填写`, `打开“<${url}|${url}>”填写`],
    [`**看 ${url}👍**`, `{看 <${url}|${url}>👍}`],
    [`${url}/苹果_(消歧义)`, `<${url}/苹果_(消歧义)|${url}/苹果_(消歧义)>`],
    ['没有链接**。**', '没有链接**。**'],
  ])('%j', (source, drawn) => expect(rendered(source)).toBe(drawn))
})

describe('the addresses of a text', () => {
  // The default limit is three, so the row with four addresses yields the first three. A scheme
  // with nothing behind it yields none.
  test.each([
    [`见 ${url}。${url}. (${url})`, [url]],
    ['(https://a.example/b_(c))', ['https://a.example/b_(c)']],
    [`点${url}～打开“${url}/2”，${url}/3👍🏻`, [url, `${url}/2`, `${url}/3`]],
    [`[a](${url}/1) <${url}/2)> ${url}/3]`, [`${url}/1`, `${url}/2)`, `${url}/3`]],
    [`**看 ${url}**，"${url}/2"`, [url, `${url}/2`]],
    ['HTTPS://A.example/x?!', ['HTTPS://A.example/x']],
    ['http:// https://) ftp://a.example', []],
    ['http://a.b http://c.d http://e.f http://g.h', ['http://a.b', 'http://c.d', 'http://e.f']],
    ['http://a.b)http://c.d，http://e.f', ['http://a.b', 'http://c.d', 'http://e.f']],
  ])('%j', (text, urls) => expect(extractLinkUrls(text)).toEqual(urls))

  test('come without a limit when all are wanted', () =>
    expect(
      extractLinkUrls('http://a.b http://c.d http://e.f http://g.h', Number.POSITIVE_INFINITY),
    ).toHaveLength(4))
})
