import { expect, test } from 'vitest'
import { findDiagramSources } from './findDiagramSources.ts'

test.each([
  ['a closed one', '```mermaid\npie\n```', ['pie']],
  ['one that is still being written', '```mermaid\npie', []],
  ['any case, other marks, an indent', '  ~~~ Mermaid x\n  pie\n   a\n  ~~~', ['pie\n a']],
  ['a longer fence stays open', '````mermaid\npie\n```', []],
  ['text after the fence closes nothing', '```mermaid\npie\n``` x', []],
  ['other code', '```js\nmermaid\n```', []],
  ['inside other code', '````\n```mermaid\npie\n```\n````', []],
  ['in a list', '1. ```mermaid\n   pie\n    a\n   ```', ['pie\n a']],
  ['two, and line ends of Windows', '```mermaid\r\na\r\n```\r\n```mermaid\nb\n```', ['a', 'b']],
  ['not when its quotation ends before it', '> ```mermaid\n> graph\n\n```', []],
])('%s', (_, text, sources) => expect([...findDiagramSources(text)]).toEqual(sources))
