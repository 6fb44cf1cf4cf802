import { expect, test } from 'vitest'
import { workTime } from '#shared/testWorkTime.ts'
import { schema } from '../document/schema.ts'
import { WrittenNote } from '../document/WrittenNote.ts'
import type { DocNode, Mark } from './docNode.ts'
import { markdownToDoc } from './readMarkdown.ts'

const link = (href: string): Mark => ({ type: 'link', attrs: { href } })
const marked = (
  text: string,
  ...marks: (Mark | 'bold' | 'italic' | 'strike' | 'code' | 'underline' | 'escaped')[]
) => ({
  type: 'text',
  text,
  ...(marks.length && { marks: marks.map((mark) => (typeof mark === 'string' ? { type: mark } : mark)) }),
})
const inside = (type: string, content: readonly (DocNode | string)[], attrs?: DocNode['attrs']): DocNode => ({
  type,
  ...(attrs && { attrs }),
  ...(content.length && { content: content.map((node) => (typeof node === 'string' ? marked(node) : node)) }),
})
const p = (...content: (DocNode | string)[]) => inside('paragraph', content)
const h = (level: number, ...content: (DocNode | string)[]) => inside('heading', content, { level })
const code = (text: string, language: string | null = null) =>
  inside('codeBlock', text ? [text] : [], { language })
const quote = (...content: DocNode[]) => inside('blockquote', content)
const item = (...content: DocNode[]) => inside('listItem', content)
const task = (checked: boolean, ...content: DocNode[]) => inside('taskItem', content, { checked })
const note = (target: string, alias = ''): DocNode => ({ type: 'wikiLink', attrs: { target, alias } })
const lineBreak: DocNode = { type: 'hardBreak' }
const rule: DocNode = { type: 'horizontalRule' }

/** A document that somebody has just written. */
const docToMarkdown = (doc: DocNode) => new WrittenNote('').markdownOf(schema.nodeFromJSON(doc))

test.each<[string, string, DocNode[]]>([
  ['nothing', '', [p()]],
  ['lines that follow one another', 'a\nb', [p('a', lineBreak, 'b')]],
  ['headings', '# a\n\n###### b', [h(1, 'a'), h(6, 'b')]],
  ['the name of a language', '# C#', [h(1, 'C#')]],
  ['code with its language', '```js\nconst a = `1`\n\n```', [code('const a = `1`\n', 'js')]],
  ['code that holds fences', '~~~~~\n```\n~~~~\n~~~~~', [code('```\n~~~~')]],
  ['a rule', 'a\n\n---\n\nb', [p('a'), rule, p('b')]],
  [
    'a picture',
    '![海 边](nb-att://a_1-b)',
    [{ type: 'noteImage', attrs: { alt: '海 边', src: 'nb-att://a_1-b' } }],
  ],
  [
    'a quote of several blocks',
    '> a\n>\n> - b\n>\n> > c',
    [quote(p('a'), inside('bulletList', [item(p('b'))]), quote(p('c')))],
  ],
  [
    'lists in lists',
    '- a\n  1. b\n  2. c\n    - [x] d\n- ',
    [
      inside('bulletList', [
        item(
          p('a'),
          inside('orderedList', [item(p('b')), item(p('c'), inside('taskList', [task(true, p('d'))]))]),
        ),
        item(p()),
      ]),
    ],
  ],
  [
    'tasks',
    '- [ ] a\n- [x] b\n- [ ] ',
    [inside('taskList', [task(false, p('a')), task(true, p('b')), task(false, p())])],
  ],
  [
    'numbers that somebody has given',
    '301. a\n305. b\n306. c',
    [
      inside('orderedList', [item(p('a')), { ...item(p('b')), attrs: { number: 305 } }, item(p('c'))], {
        start: 301,
      }),
    ],
  ],
  ['a list that goes on', '3. a\n4. b', [inside('orderedList', [item(p('a')), item(p('b'))], { start: 3 })]],
  [
    'all signs',
    '**a** *b* ~~c~~ <u>d</u> `e`',
    [
      p(
        marked('a', 'bold'),
        ' ',
        marked('b', 'italic'),
        ' ',
        marked('c', 'strike'),
        ' ',
        marked('d', 'underline'),
        ' ',
        marked('e', 'code'),
      ),
    ],
  ],
  [
    'signs in signs',
    '**a *b* `c`**',
    [
      p(
        marked('a ', 'bold'),
        marked('b', 'italic', 'bold'),
        marked(' ', 'bold'),
        marked('c', 'code', 'bold'),
      ),
    ],
  ],
  [
    'words before other signs',
    '**长**：5，*这里有二十多个斜着写的字，一个也不少，全都在这里*，好',
    [
      p(
        marked('长', 'bold'),
        '：5，',
        marked('这里有二十多个斜着写的字，一个也不少，全都在这里', 'italic'),
        '，好',
      ),
    ],
  ],
  ['an hour in place of another', '改到~~9:00~~10:00', [p('改到', marked('9:00', 'strike'), '10:00')]],
  ['bold and italic', '***a***', [p(marked('a', 'bold', 'italic'))]],
  [
    'code with backticks',
    '``a`b`` and `` `c` ``',
    [p(marked('a`b', 'code'), ' and ', marked('`c`', 'code'))],
  ],
  [
    'links',
    '[a **b**](mailto:c@d.example)',
    [p(marked('a ', link('mailto:c@d.example')), marked('b', 'bold', link('mailto:c@d.example')))],
  ],
  [
    'an address',
    '(https://a.example/b_(c)). d',
    [p('(', marked('https://a.example/b_(c)', link('https://a.example/b_(c)')), '). d')],
  ],
  ['links to notes', '[[Note A|my alias]], [[B]]', [p(note('Note A', 'my alias'), ', ', note('B'))]],
  ['a picture in a link', '[![a](b)](c)', [p(marked('![a', link('b')), '](c)')]],
  ['a link to a title with brackets', '[C\\[1\\]](#nb:C%5B1%5D)', [p(note('C[1]'))]],
  [
    'signs that are meant as themselves',
    '\\(x\\) 1\\|2',
    [p(marked('(', 'escaped'), 'x', marked(')', 'escaped'), ' 1', marked('|', 'escaped'), '2')],
  ],
  ['what is no sign', 'a_b_c * d * 13) [x] #y', [p('a_b_c * d * 13) [x] #y')]],
])('%s: there and back', (_, markdown, content) => {
  expect(markdownToDoc(markdown)).toEqual({ type: 'doc', content })
  expect(docToMarkdown({ type: 'doc', content })).toBe(markdown)
})

test.each<[string, string, DocNode[]]>([
  ['line ends of other systems', 'a\r\nb\rc', [p('a', lineBreak, 'b', lineBreak, 'c')]],
  ['a text right before a heading', 'a\n# b ##', [p('a'), h(1, 'b')]],
  ['a longer fence', '````\n```\n````', [code('```')]],
  ['code without an end', '```\na\n\n# b', [code('a\n\n# b')]],
  ['hyphens apart', '- - -', [rule]],
  ['a quote without words', '>', [quote(p())]],
  ['another number', '1) a', [p('1) a')]],
  ['numbers that are to be counted', '1. a\n1. b', [inside('orderedList', [item(p('a')), item(p('b'))])]],
  ['what hides letters', '王** 李** ****1234 和 ****5678', [p('王** 李** ****1234 和 ****5678')]],
  ['a gap to fill in', '姓名____电话____', [p('姓名____电话____')]],
  ['a size in bold', '**60*40*30**，5cm*3cm*2cm', [p(marked('60*40*30', 'bold'), '，5cm*3cm*2cm')]],
  [
    'a computer, and a stroke',
    '打开\\\\server\\a \\\\ b',
    [p('打开\\\\server\\a ', marked('\\', 'escaped'), ' b')],
  ],
  [
    'an address before other signs',
    'https://a.example/b～https://a.example/c”👍',
    [
      p(
        marked('https://a.example/b', link('https://a.example/b')),
        '～',
        marked('https://a.example/c', link('https://a.example/c')),
        '”👍',
      ),
    ],
  ],
  [
    'items apart',
    '- a\n\n- b\n\n  - c',
    [inside('bulletList', [item(p('a')), item(p('b'))]), inside('bulletList', [item(p('c'))])],
  ],
  [
    'an indent between two others',
    '- a\n    - b\n  - c',
    [
      inside('bulletList', [
        item(p('a'), inside('bulletList', [item(p('b'))]), inside('bulletList', [item(p('c'))])),
      ]),
    ],
  ],
  ['a short address', 'http://a', [p('http://a')]],
  [
    'an address in a sentence',
    '看 https://a.example/b。好',
    [p('看 ', marked('https://a.example/b', link('https://a.example/b')), '。好')],
  ],
  [
    'links to notes in their other form',
    '[A](#nb:A) [b](#nb:A%20B) [c](#nb:%)',
    [p(note('A'), ' ', note('A B', 'b'), ' ', marked('c', link('#nb:%')))],
  ],
  ['links without a title', '[[ ]] [[a[b]] [[|c]]', [p('[[ ]] [[a[b]] [[|c]]')]],
  ['a picture among words', 'a ![b](c) ![](d)', [p('a !', marked('b', link('c')), ' ![](d)')]],
  ['the only sign of two', '**a __b__', [p('**a ', marked('b', 'bold'))]],
])('%s is read', (_, markdown, content) => {
  expect(markdownToDoc(markdown)).toEqual({ type: 'doc', content })
})

test.each<[string, DocNode[], string]>([
  ['the bold end of a number', [p('1380013', marked('8000', 'bold'))], '1380013__8000__'],
  ['the italic beginning of a number', [p(marked('1380013', 'italic'), '8000')], '13800138000'],
  ['the italic end of a number', [p('1380013', marked('8000', 'italic'))], '13800138000'],
  ['a blank before bold words', [p('a', marked(' b', 'bold'))], 'a **b**'],
  ['blanks at the ends of italic words', [p(marked('a ', 'italic'), 'b')], '*a* b'],
  ['a label with brackets', [p(marked('[1]', link('https://a.example')))], '[\\[1\\]](https://a.example)'],
  [
    'an address with a bracket',
    [p(marked('a', link('https://a.example/b_(c)')))],
    '[a](https://a.example/b_(c%29)',
  ],
  [
    'an address before another letter',
    [p(marked('https://a.example', link('https://a.example')), 'b')],
    '[https://a.example](https://a.example)b',
  ],
  ['bold code with stars', [p(marked('**a', 'bold', 'code'))], '`**a`'],
  ['only blanks', [p(' '), p()], ''],
])('%s can be read again', (_, content, markdown) => {
  expect(docToMarkdown({ type: 'doc', content })).toBe(markdown)
})

/** The same numbers for the same seed. */
function numbersFrom(seed: number) {
  let state = seed
  return (below: number) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

/** Documents as somebody could make them in the editor. */
class Author {
  constructor(
    private readonly pick: (below: number) => number,
    /** A star within a word or a number is no mark: italic words need a blank around them. */
    private readonly areApart = false,
  ) {}

  #one = <T>(...choices: T[]) => choices[this.pick(choices.length)]!
  #some = <T>(most: number, make: () => T) => Array.from({ length: 1 + this.pick(most) }, make)
  #word = () =>
    this.#one('a', '开业', 'bc d', '😀', 'e-f', 'A7*5*3 m', 'a138****8000 b', '& <b>', "it's", 'x_y_z')

  #texts() {
    const marks = ['code', 'escaped', 'bold', 'italic', 'strike', 'underline'] as const
    return this.#some(6, () => {
      const chosen = marks.filter(() => this.pick(4) === 0)
      const isCode = chosen.includes('code')
      const isEscaped = chosen.includes('escaped') && !isCode
      const text = isCode
        ? this.#one('a`b', '`', ' c ', '__d', '  ')
        : isEscaped
          ? this.#one('(', '[', '\\(', '#|')
          : this.#word()
      const kept = chosen.filter((mark) => mark !== 'escaped' || isEscaped)
      const url = this.pick(6) === 0 && [link(this.#one('https://a.example/b', 'tel:1', 'x'))]
      return marked(text, ...kept, ...(url || []))
    }).flatMap((text) => (this.areApart ? [text, marked(' ')] : text))
  }

  /** The same text never stands twice in a row with the same marks. */
  #line = (): DocNode[] =>
    this.#some(3, () => [...this.#texts(), this.#one(note('A'), note('B c', 'd'))]).flat()

  #paragraph = () => p(...this.#line(), ...(this.pick(3) ? [] : [lineBreak, ...this.#line()]))

  #list(depth: number): DocNode {
    const type = this.#one('bulletList', 'orderedList', 'taskList')
    const items = this.#some(3, () => {
      const content = [
        p(...this.#line()),
        ...(depth < 3 && this.pick(3) === 0 ? [this.#list(depth + 1)] : []),
      ]
      return type === 'taskList' ? task(this.pick(2) === 0, ...content) : item(...content)
    })
    return inside(type, items)
  }

  #block(depth: number): DocNode {
    const make = this.#one(
      () => h(1 + this.pick(6), ...this.#line()),
      () => this.#paragraph(),
      () => code(this.#one('', 'a\n\n  b', '```', '~~~~\n```\n> c'), this.#one(null, 'ts')),
      () => rule,
      () => ({ type: 'noteImage', attrs: { alt: this.#one('', 'a b'), src: 'nb-att://x' } }),
      () => (depth < 3 ? quote(...this.blocks(depth + 1)) : this.#paragraph()),
      () => this.#list(0),
    )
    return make()
  }

  /** Lists of one kind that follow one another are one list. */
  blocks = (depth = 0) =>
    this.#some(5, () => this.#block(depth)).filter(
      (block, at, all) => !block.type.endsWith('List') || block.type !== all[at - 1]?.type,
    )
}

/** The order of marks says nothing, nor does a sign on a blank; neighbours of one kind are one text. */
function alike(node: DocNode, hasItalics: boolean): unknown {
  if (node.type === 'text') return node
  const letters = node.content?.flatMap((child) =>
    child.type !== 'text'
      ? [alike(child, hasItalics)]
      : [...child.text!].map((letter) => {
          const marks = child.marks?.map((mark) => (mark.type === 'link' ? mark.attrs.href : mark.type)) ?? []
          return [
            letter,
            marks
              .filter((mark) => mark !== 'italic' || (hasItalics && letter !== ' '))
              .sort()
              .join(),
          ]
        }),
  )
  return [node.type, node.attrs, letters]
}

test.each([
  ['no document loses anything', true],
  ['words that touch each other lose nothing but italics', false],
])('%s on its way through markdown', (_, areApart) => {
  for (let seed = 1; seed <= 1500; seed++) {
    const doc = inside('doc', new Author(numbersFrom(seed), areApart).blocks())
    const markdown = docToMarkdown(doc)
    const read = alike(markdownToDoc(markdown), areApart)
    expect(read, `seed ${seed}:\n${markdown}`).toEqual(alike(doc, areApart))
  }
})

const many = (text: string) => text.repeat(Math.ceil(100_000 / text.length))

test.each([
  '[[a',
  '[a](',
  '[a](b',
  '[',
  '**a',
  '*a',
  '*a **b',
  '***',
  '~~a',
  '<u>',
  '`',
  '`a``',
  '\\',
  '_',
  '"user_id":1,',
  '"__id":1,',
  'http://',
  '**http://a**',
  '>',
  '> ',
  '# ',
  '#',
  '- ',
  '-',
  '~',
  ' ',
  '- a\n  ',
  '1.',
  '[a]',
  '![',
  '```\n',
  '~~~ a b\n',
  '> - ',
  '\t- a\n',
])('100 kB of "%s" are read and written in time', (text) => {
  const start = workTime()
  docToMarkdown(markdownToDoc(many(text)))
  docToMarkdown(markdownToDoc(`a${many(text)} b__`))
  expect(workTime() - start).toBeLessThan(2000)
})

test('deep nesting neither ends the reading nor loses a word', () => {
  const quotes = `${'>'.repeat(5000)} a`
  expect(docToMarkdown(markdownToDoc(quotes)).replace(/[\s>]/g, '')).toBe('a')
  const list = Array.from({ length: 400 }, (_, depth) => `${' '.repeat(depth)}- ${depth}`).join('\n')
  expect(docToMarkdown(markdownToDoc(list)).match(/\d+/g)).toEqual(list.match(/\d+/g))
})
