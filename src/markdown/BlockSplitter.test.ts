import type { Nodes } from 'mdast'
import { expect, test } from 'vitest'
import { BlockSplitter } from './BlockSplitter.ts'
import { parseReply } from './parse.ts'

const split = (text: string) => new BlockSplitter().split(text).flat()

test.each([
  ['paragraphs', 'a\n\nb', ['a\n\n', 'b']],
  ['code with an empty line', 'a\n\n```\nx\n\ny\n```\n\nb', ['a\n\n', '```\nx\n\ny\n```\n\n', 'b']],
  ['a longer fence around a shorter one', '````\n```\n\n```\n````\n\nb', ['````\n```\n\n```\n````\n\n', 'b']],
  ['code in a line is no fence', '```x``` y\n\nb', ['```x``` y\n\n', 'b']],
  ['a formula with an empty line', '$$\nx\n\ny\n$$\n\nb', ['$$\nx\n\ny\n$$\n\n', 'b']],
  ['a longer mark around a formula', '$$$\n$$\n\nx\n$$$\n\nb', ['$$$\n$$\n\nx\n$$$\n\n', 'b']],
  ['a loose list', '1. a\n\n   more\n\n2. b\n\nc', ['1. a\n\n   more\n\n2. b\n\n', 'c']],
  ['empty lines at the start', '\n\na\n\nb', ['\n\na\n\n', 'b']],
  ['nothing but blanks', '\n \n', []],
])('%s', (_, text, blocks) => expect(split(text)).toEqual(blocks))

const reply = `# One

Some **text** with \`code\`.
- a
- b

  more of b
10. ten

11. eleven

12 apples are no list

\`\`\`ts
const a = 1

const b = 2
\`\`\`

| a | b |
|---|---|
| 1 | 2 |

> quoted

    indented

    code

$$
x
$$

The end, **at last**.`

const shape = (node: Nodes): unknown => [
  node.type,
  'value' in node ? node.value : '',
  'children' in node ? node.children.map(shape) : [],
]

test('the blocks mean together what the text means as a whole', () => {
  const whole = parseReply(reply).children.map(shape)
  expect(split(reply).flatMap((block) => parseReply(block).children.map(shape))).toEqual(whole)
})

test('a text that grows letter by letter ends as the same blocks, and finished groups stay the same', () => {
  const long = `${reply}\n\n`.repeat(4)
  const splitter = new BlockSplitter()
  let before = splitter.split('')
  for (let length = 1; length <= long.length; length++) {
    const groups = splitter.split(long.slice(0, length))
    expect(groups.flat().join('').trim()).toBe(long.slice(0, length).trim())
    for (const [index, group] of before.slice(0, -1).entries()) expect(groups[index]).toBe(group)
    before = groups
  }
  expect(before.flat()).toEqual(split(long))
  expect(splitter.split('something else').flat()).toEqual(['something else'])
})
