/*
 * Checks which diagrams are found in a text, first by chosen examples and then by comparing the
 * line reader CodeBlocks, on which the search rests, with the real Markdown parser on random
 * texts.
 */
import type { Nodes } from 'mdast'
import { expect, test } from 'vitest'
import { CodeBlocks } from '#shared/text/CodeBlocks.ts'
import { outlineOf } from '../parsing/parse.ts'
import { findDiagramSources } from './findDiagramSources.ts'

// Each row holds a name, the Markdown and the sources expected from it, without the indent or
// quotation marks of their surroundings.
test.each([
  ['a closed one', '```mermaid\npie\n```', ['pie']],
  ['one that is still being written', '```mermaid\npie', []],
  ['any case, other marks, an indent', '  ~~~ Mermaid x\n  pie\n   a\n  ~~~', ['pie\n a']],
  ['a longer fence stays open', '````mermaid\npie\n```', []],
  ['text after the fence closes nothing', '```mermaid\npie\n``` x', []],
  ['other code', '```js\nmermaid\n```', []],
  ['inside other code', '````\n```mermaid\npie\n```\n````', []],
  ['in a list', '1. ```mermaid\n   pie\n    a\n   ```', ['pie\n a']],
  ['in a list, not right behind the bullet', '- a\n\n  ```mermaid\n  pie\n  ```', ['pie']],
  ['in a quotation', '> ```mermaid\n> pie\n> ```', ['pie']],
  ['two, and line ends of Windows', '```mermaid\r\na\r\n```\r\n```mermaid\nb\n```', ['a', 'b']],
  ['not when its quotation ends before it', '> ```mermaid\n> graph\n\n```', []],
])('%s', (_, text, sources) => expect([...findDiagramSources(text)]).toEqual(sources))

test('code is found in those lines in which Markdown draws it', () => {
  // A fixed seed makes the same texts in each run, so a failure can be repeated. The product stays
  // far below 2^53 and is therefore exact.
  let seed = 1
  const oneOf = (pieces: string[]) => {
    seed = (seed * 48_271) % 2_147_483_647
    return pieces[seed % pieces.length]!
  }
  // A marker, an indent and a content. Blanks and backtick fences are listed twice to come up more
  // often; indents stop at three, since four could begin code without a fence.
  const line = () =>
    oneOf(['', '', '- ', '1. ', '2. ', '> ']) +
    oneOf(['', '  ', '   ']) +
    oneOf(['', 'a', '# a', '```', '```', '~~~'])
  // Walks the tree in the order of the text and gathers the first line of each code block.
  const begins = (node: Nodes): number[] =>
    node.type === 'code'
      ? [node.position!.start.line]
      : 'children' in node
        ? node.children.flatMap(begins)
        : []
  for (let count = 0; count < 150; count++) {
    const lines = Array.from({ length: 6 }, line)
    const blocks = new CodeBlocks()
    // Positions of the parser count from 1, indexes from 0.
    const found = lines.flatMap((text, at) => (blocks.next(text).kind === 'opening' ? [at + 1] : []))
    expect(found, lines.join('\n')).toEqual(begins(outlineOf(lines.join('\n'))))
  }
})
