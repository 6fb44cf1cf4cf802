/*
 * Feeds short texts to parseReply and parseNote and compares the types, values or addresses in the
 * trees that come back. Each test imports parse.ts within its body, because the first one must
 * swap the global RegExp before that module is evaluated. Vitest keeps a loaded module for the
 * rest of the file, so in a full run the later tests share the instance made under that stub.
 * Their cases therefore have to hold without the wider search for addresses.
 */
import { expect, test, vi } from 'vitest'
import { plainText } from './plainText.ts'

/** As in Safari before 16.4. */
class RegExpWithoutLookbehind extends RegExp {
  /**
   * Literals such as /a/ don't pass through this constructor, so only patterns compiled with new
   * RegExp can fail here. "(?<=" and "(?<!" throw, while a named group like "(?<year>" is let
   * through.
   */
  constructor(pattern: string | RegExp, flags?: string) {
    if (/\(\?<[=!]/.test(String(pattern))) throw new SyntaxError('invalid group specifier name')
    super(pattern, flags)
  }
}

test('a browser without lookbehind links addresses as far as the syntax finds them', async () => {
  // Has to come before the import: parse.ts tries a lookbehind once, while it loads, and keeps the
  // answer in a constant.
  vi.stubGlobal('RegExp', RegExpWithoutLookbehind)
  const { parseReply } = await import('./parse.ts')
  const linksIn = (source: string) => {
    const [paragraph] = parseReply(source).children
    return paragraph?.type === 'paragraph'
      ? paragraph.children.flatMap((node) => ('url' in node ? node.url : []))
      : []
  }
  expect(linksIn('See https://example.org/a, www.example.org or ann@example.org')).toEqual([
    'https://example.org/a',
    'http://www.example.org',
    'mailto:ann@example.org',
  ])
  // The open bracket keeps the syntax from linking the address, and the search that would look
  // through the finished tree is off here.
  expect(linksIn('[ https://example.org')).toEqual([])
})

// Each row holds a title, a source and the formulas expected in it. In "从 $5 到 $10" the text
// between the dollars is "5 到 ", which ends with a space but doesn't begin with one, so isFormula
// refuses it.
test.each([
  ['prices are no formulas', '从 $5 到 $10，或 **$5**-$10', []],
  ['a formula may follow one', '一共 $5。设 $x$ 为价格，$y$ 为数量', ['x', 'y']],
  [
    'one may stand behind a number',
    String.raw`25$^\circ$C，5$\times$3，$E=mc^2$`,
    ['^\\circ', '\\times', 'E=mc^2'],
  ],
  ['prices behind numbers and names of a shell are none', '5$/个，6$/件，$ 5 到 $ 6，$HOME/bin:$PATH', []],
  ['letters may follow a sign', String.raw`$\triangle$ABC≌$\triangle$DEF`, ['\\triangle', '\\triangle']],
  [
    'two dollars may tell how dear it is',
    '饭店（$$）、酒店（$$），Luigi ($$), 甲 $$，评分>4；乙 $$，评分>3',
    [],
  ],
  [
    'brackets behind backslashes may hold one',
    String.raw`\(x\)，\( a < 0 \)，\[1\]，\[甲\]，\(见附件\)，\(see below\)，\(\d+\)，main\(\)，\[Lin=2020\]`,
    ['x', ' a < 0 '],
  ],
  ['a formula may begin with a number', '$2x + 1$ 和 $10$cm，$ 3 $', ['2x + 1', '10', '3']],
])('%s', async (_, source, formulas) => {
  const { parseReply } = await import('./parse.ts')
  const [paragraph] = parseReply(source).children
  const found = paragraph?.type === 'paragraph' ? paragraph.children : []
  expect(found.flatMap((node) => (node.type === 'inlineMath' ? [node.value] : []))).toEqual(formulas)
})

test.each([
  ['that begins behind its marks', '$$\\begin{aligned}\na &= b\n\\end{aligned}$$'],
  ['that begins there, and ends above them', '$$\\begin{aligned}\na &= b\n\\end{aligned}\n$$'],
  ['that ends before its marks', '$$\n\\begin{aligned}\na &= b\n\\end{aligned}$$'],
  ['between brackets', '\\[\n\\begin{aligned}\na &= b \\\\\n\\end{aligned}\n\\]'],
  ['between lines of marks', '$$\n\\begin{aligned}\n\na &= b\n\\end{aligned}\n$$'],
])('a formula %s leaves the words around it', async (_, formula) => {
  const { parseReply } = await import('./parse.ts')
  const answer = `解：\n${formula}\n**答案：2**`
  // toMatchObject ignores further fields such as positions, but arrays must have the same length,
  // so a stray or missing block fails.
  const parts = [
    { type: 'paragraph', children: [{ value: '解：' }] },
    { type: 'math', value: expect.stringMatching(/^\s*\\begin[^$]*\\end\{aligned\}\s*$/) },
    { type: 'paragraph', children: [{ type: 'strong' }] },
  ]
  expect(parseReply(answer).children).toMatchObject(parts)
  expect(parseReply(answer.replace(/^/gm, '> ')).children).toMatchObject([{ children: parts }])
  const list = parseReply(`- ${answer.replaceAll('\n', '\n  ')}`)
  expect(list.children).toMatchObject([{ children: [{ children: parts }] }])
})

test('marks beside Chinese words strike out prices and quotes, but neither ranges nor words between friendly ends', async () => {
  const { parseReply } = await import('./parse.ts')
  const [paragraph] = parseReply(
    '9:00~~10:00，¥5~~¥10，5%~~9%。原价~~¥15.9~~，改~~“旧”~~的，降~~50%~~了。好的~~（笑），马上来~~！',
  ).children
  const struck =
    paragraph?.type === 'paragraph' ? paragraph.children.filter(({ type }) => type === 'delete') : []
  // "¥" and "“" behind the marks let them open, "”" and "%" in front let them close; "（" is in
  // neither class, so "好的~~（笑）" gets no such help.
  expect(struck.map(plainText)).toEqual(['¥15.9', '“旧”', '50%'])
})

test('code with a stroke stays in its cell, currencies in theirs', async () => {
  const { parseReply } = await import('./parse.ts')
  // Bare strokes in code would split the cell, and the dollars of "$USD|HK$" lie in two cells. The
  // stroke that is already escaped is left to the table syntax, which drops the backslash.
  const rows = ['| a | b |', '|---|---|', '| `a || b` | |', '|$USD|HK$|', '| `a \\| b` | $7 起 |']
  const [table] = parseReply(rows.join('\n')).children
  const cells = table?.type === 'table' ? table.children.map(({ children }) => children.map(plainText)) : []
  expect(cells.slice(1)).toEqual([
    ['a || b', ''],
    ['$USD', 'HK$'],
    ['a | b', '$7 起'],
  ])
})

test.each([
  ['before its line ends', '得 $$a=b$$\n好', ['paragraph']],
  ['behind its marks', '$$a=b$$ 好', ['paragraph']],
  ['behind the last line of marks', '$$\na=b\n$$，好\n\n**好**', ['paragraph', 'paragraph']],
  ['below the quote that holds it', '> $$\n好', ['blockquote', 'paragraph']],
])('a formula takes in no words %s', async (_, source, types) => {
  const { parseReply } = await import('./parse.ts')
  expect(parseReply(source).children.map(({ type }) => type)).toEqual(types)
})

test('two dollars before words open nothing', async () => {
  const { parseReply } = await import('./parse.ts')
  // A line that starts with "$$" could open a block formula that, without an end, runs to the end
  // of the text; the third paragraph shows that the last words aren't swallowed.
  expect(parseReply('$$：50 到 100 元\n\n$$\\frac{a}{b}\n\n好').children).toMatchObject([
    { type: 'paragraph' },
    { type: 'paragraph' },
    { type: 'paragraph' },
  ])
})

test.each([
  ['emphasis around such signs', '**60*40** *b*', 'strong emphasis'],
  ['links that are defined', '[a]: https://example.org/a\n[b]: /tmp/b.pdf\n\n[a]', 'linkReference'],
  ['a link to a file', '[a]: C:\\tmp\\a.pdf\n\n[a]', 'linkReference'],
  ['what is escaped', String.raw`\*a\* \\(b\\)`, ''],
  [
    'emphasis within Chinese words',
    '他*真的*好，共**3**个，*3*个，**他*很*好**',
    'emphasis strong emphasis strong',
  ],
  [
    'emphasis among formulas',
    '*v*=5，*F*=*ma*，*f*(2)，在*Nature*和*Science*上',
    'emphasis emphasis emphasis emphasis emphasis emphasis',
  ],
  [
    'emphasis that ends like a masked name',
    '**答案：对**。**方案 甲** 和**甲、乙** 方',
    'strong strong strong',
  ],
  [
    'emphasis before other signs',
    '*甲*、*乙*（重要），这*是*，那*不是*',
    'emphasis emphasis emphasis emphasis',
  ],
  ['a line of signs is no heading', '通知\\\n各位\n====', 'break'],
])('%s goes on working', async (_, source, types) => {
  const { parseNote } = await import('./parse.ts')
  // Definitions become blocks of their own, so the paragraph under test is the last one. Only its
  // direct children count: "**他*很*好**" adds one "strong" and nothing for the emphasis inside.
  const paragraph = parseNote(source).children.at(-1)
  const found = paragraph?.type === 'paragraph' ? paragraph.children : []
  expect(found.flatMap(({ type }) => (type === 'text' ? [] : type)).join(' ')).toBe(types)
})
