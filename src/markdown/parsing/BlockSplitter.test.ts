/*
 * Checks that a text cut into blocks draws the same as the whole text, and that cutting it while
 * it grows gives the same blocks as cutting it at once. A table covers the known cases, generated
 * texts cover odd mixtures of them, and a last test covers the identity of finished groups.
 */
import type { Nodes } from 'mdast'
import { expect, test } from 'vitest'
import { BlockSplitter } from './BlockSplitter.ts'
import { parseReply } from './parse.ts'
import { namesFor, targetsIn } from './targets.ts'

/**
 * A new splitter for each text, so that nothing is left over from the one before; the groups are
 * flattened because only the blocks matter here.
 */
const split = (text: string) => new BlockSplitter().split(text).flat()

// Empty lines between blocks belong to neither: "a", an empty line and "b" give "a" with its own
// line end, then "b".
test.each([
  ['paragraphs', 'a\n\nb', ['a\n', 'b']],
  ['code with an empty line', 'a\n\n```\nx\n\ny\n```\nb', ['a\n', '```\nx\n\ny\n```\n', 'b']],
  ['a longer fence around a shorter one', '````\n```\n\n```\n````\n\nb', ['````\n```\n\n```\n````\n', 'b']],
  ['a fence that a list item holds', '- ```\n  x\n\n  y\n\nb\n\nc', ['- ```\n  x\n\n  y\n', 'b\n', 'c']],
  ['code in a line is no fence', '```x``` y\n\nb', ['```x``` y\n', 'b']],
  ['a formula with an empty line', '$$\nx\n\ny\n$$\n\nb', ['$$\nx\n\ny\n$$\n', 'b']],
  ['one that ends behind its last words', '$$\nx\n\ny$$\n\nb', ['$$\nx\n\ny$$\n', 'b']],
  ['a loose list', '1. a\n\n   more\n\n2. b\n\nc', ['1. a\n\n   more\n\n2. b\n', 'c']],
  ['empty lines at the start', '\n\na\n\nb', ['a\n', 'b']],
  ['nothing but blanks', '\n \n', []],
  ['line ends of Windows', 'a\r\n\r\nb', ['a\n', 'b']],
])('%s', (_, text, blocks) => expect(split(text)).toEqual(blocks))

/** Lines of which some belong together and some break each other off. */
const lines =
  `a|**b** [x]|- a|* b|1. c|2) d|   e|  f|> q|> - r|\`\`\`|\`\`\`js|~~~|\`\`\`\`|- \`\`\`|  \`\`\`|1. \`\`\`ts|$$|$$$|$$a=b|c=d$$|\\[a=b|c\\]|<!--|
-->|<div>|</div>|<script>|</script>|# h|---|===|[x][y]|[x]: http://e.org|[y]: <u v>|  "t"|[^1]|[^1]: note|[x]: item,|{ [y]: 3 }|- [ ] t`
    .replace('\n', '')
    .split('|')

/** The same texts each time. */
function* generatedTexts(count: number) {
  // A linear congruential generator with a fixed seed, so a failing text fails again in the next
  // run. The lowest eight bits are shifted away because they repeat after short periods.
  let seed = 1
  const below = (most: number) => {
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) >>> 0
    return (seed >>> 8) % most
  }
  for (; count > 0; count--) {
    // Takes 3 to 11 lines; about one in three gets a further line end, which becomes an empty line
    // once they are joined.
    const picked = Array.from(
      { length: 3 + below(9) },
      () => lines[below(lines.length)]! + (below(3) ? '' : '\n'),
    )
    yield picked.join('\n')
  }
}

/**
 * Leaves positions out, since a block parsed alone counts from its own start, and trims values,
 * whose outer blanks may differ.
 */
const shape = (node: Nodes): unknown => [
  node.type,
  'value' in node ? node.value.trim() : '',
  'children' in node ? node.children.map(shape) : [],
]

test('the blocks of a text mean together what it means as a whole, also when it came letter by letter', () => {
  for (const text of generatedTexts(1000)) {
    const blocks = split(text)
    // A link such as "[x][y]" may stand in another block than its definition, so the targets are
    // collected from all blocks before any of them is parsed.
    const targets = targetsIn(blocks)
    const drawn = blocks.flatMap((block) => parseReply(block, namesFor(block, targets)).children.map(shape))
    expect(drawn, JSON.stringify(text)).toEqual(parseReply(text).children.map(shape))

    // One splitter sees each prefix in turn, so a decision taken too early on half a line would
    // show in the final blocks.
    const grown = new BlockSplitter()
    for (let length = 1; length < text.length; length++) grown.split(text.slice(0, length))
    expect(grown.split(text).flat(), JSON.stringify(text)).toEqual(blocks)
  }
})

test('finished groups stay the same while the text grows, and another text starts anew', () => {
  // Each repetition gives three blocks, a paragraph, a list and code. Twenty of them make 60
  // blocks, which at 12 to a group fill five groups.
  const long = 'Some words.\n\n- a\n- b\n\n```\nx\n\ny\n```\n\n'.repeat(20)
  const splitter = new BlockSplitter()
  let before = splitter.split('')
  for (let length = 1; length <= long.length; length++) {
    const groups = splitter.split(long.slice(0, length))
    // Compares by identity, not by content, because unchanged groups are what spares a new
    // drawing. The last group is left out, as it may still grow.
    for (const [index, group] of before.slice(0, -1).entries()) expect(groups[index]).toBe(group)
    before = groups
  }
  expect(before.length).toBeGreaterThan(3)
  expect(splitter.split('something else').flat()).toEqual(['something else'])
})
