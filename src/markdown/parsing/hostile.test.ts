/*
 * Feeds the parsers with texts that nest or repeat marks far beyond ordinary use. Lines that open
 * thousands of levels must come back as plain words with no letter lost, ordinary text around them
 * must still be read, and long texts must pass through the splitter and the parser.
 */
import type { Nodes } from 'mdast'
import { expect, test } from 'vitest'
import { BlockSplitter } from './BlockSplitter.ts'
import { parseChat, parseNote, parseReply } from './parse.ts'

/**
 * Joins all values below a node, so a mark that was taken as syntax would be missing from the
 * result.
 */
const textIn = (node: Nodes): string =>
  'value' in node ? node.value : 'children' in node ? node.children.map(textIn).join('') : ''

test.each(['- ', '>', '1. ', '* > ', '[^a]: ', '*a', 'a**b', '[a](', '![', '|a', '[a] ', '~~a', '`a ', '$a'])(
  '10,000 times "%s" on a line are words',
  (marks) => {
    const line = `${marks.repeat(10_000)}x`
    expect(textIn(parseReply(line))).toBe(line)
    expect(textIn(parseChat(line))).toBe(line)
    expect(textIn(parseNote(line))).toBe(line)
  },
)

test('around such a line everything is read, and in code it is code', () => {
  // Two hundred quotes in one another are already too many: the line becomes a paragraph, while
  // its neighbours keep their types.
  const line = `${'> '.repeat(200)}x`
  const { children } = parseReply(`**a**\n\n${line}\n\n- b\n\n\`\`\`\n${line}\n\`\`\``)
  expect(children.map(({ type }) => type)).toEqual(['paragraph', 'paragraph', 'list', 'code'])
  expect(textIn(children[3]!)).toBe(line)
})

test.each([
  ['a list', '- a **b**\n'],
  ['a list in a list', '\n* > [^a]:|]('],
  ['headings', 'a\n-\n'],
  ['lines of one paragraph', 'a\n='],
  ['code that never ends', '~~'],
  ['markup that never ends', '<!-- a\n\n'],
  ['fences', '```\n\n'],
])('a quarter of a million letters are read in moments: %s', (_, piece) => {
  // The count may be a fraction, which repeat rounds down, so the text is at most 250,000 letters
  // long.
  const text = piece.repeat(250_000 / piece.length)
  // The splitter goes through the whole text, the parser only through the first block it yields.
  const [first] = new BlockSplitter().split(text).flat()
  expect(parseReply(first!).children.length).toBeGreaterThan(0)
})

test('a long list that is read in pieces stays one list', () => {
  // Each item has a second, indented line, so a cut between pieces must not part an item from its
  // continuation.
  const items = Array.from({ length: 300 }, (_, n) => `${n + 1}. item **${n}**\n   more of it\n`).join('')
  const { children } = parseReply(items)
  expect(children).toHaveLength(1)
  expect(children[0]).toMatchObject({ type: 'list', start: 1 })
  // All 300 items have to be in the one list, none lost or doubled where pieces meet.
  expect('children' in children[0]! && children[0].children).toHaveLength(300)
})
