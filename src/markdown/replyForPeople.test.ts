/*
 * Checks that replyForPeople swaps links into a computer's folders for their words and leaves the
 * rest of the reply as it was written.
 */
import { expect, test } from 'vitest'
import { replyForPeople } from './replyForPeople.ts'

// A link whose words are themselves a path shows the file name instead, and so does a picture
// without a description, with its percent signs decoded. In the last case the definition goes
// because a link uses it.
test.each([
  ['[六月复盘.pdf](/Users/lin/客户/六月复盘.pdf)', '六月复盘.pdf'],
  ['见 [六月 (终稿)](</Users/lin/六月 (终稿).pdf>)，[图](C:\\客户\\图.png)。', '见 六月 (终稿)，图。'],
  ['- **[a](file:///home/lin/a.md)**\n- [b](~/b.md) [c](客户/c.md)', '- **a**\n- b c'],
  ['[代码](vscode://file/Users/lin/a.ts:3) [数据](sandbox:/mnt/data/a.csv)', '代码 数据'],
  ['![走势](/Users/lin/a.png) ![](/Users/lin/%E5%9B%BE.png)', '走势 图.png'],
  ['<file:///Users/lin/a.pdf> [/Users/lin/a.pdf](/Users/lin/a.pdf)', 'a.pdf a.pdf'],
  ['[`/Users/lin/a.ts`](/Users/lin/a.ts) [**计划**](/Users/lin/b.md)', 'a.ts **计划**'],
  ['| 文件 |\n| --- |\n| [a](/home/lin/a.md) |', '| 文件 |\n| --- |\n| a |'],
  ['见 [复盘][1]\n\n[1]: /Users/lin/a.pdf', '见 [复盘][1]\n\n'],
])('%s reaches people without a folder', (reply, text) => expect(replyForPeople(reply)).toBe(text))

// Web addresses, links in code and definitions that nothing refers to must survive. "b/c" has no
// file ending, so it doesn't count as a path.
test.each([
  '[官网](https://example.org/a.html) [店](example.com/a.html) [信](mailto:a@b.cn) [上](#top) [x](//a.cn/b.md)',
  '[来一局](pemberlo://miniapp/four-in-a-row)',
  '`[a](/home/lin/a.md)`\n\n```\n[a](/home/lin/a.md)\n```\n',
  '[地址]: /西湖区/文三路\n\n- [门口]: /1/东门\n- [门口]: /2/西门',
  'f[0](x) 和 a[1](b/c)',
  '一  \r\n\r\n\r\n二 \\[三\\] https://example.org，四',
])('%s stays as it is', (reply) => expect(replyForPeople(reply)).toBe(reply))

// Long lists are parsed in pieces, so this guards the joins between them: a piece that is lost,
// doubled or moved would change the text.
test('a long reply keeps all else, to the letter', () => {
  const rows = Array.from(
    { length: 400 },
    (_, at) => `${at + 1}. 第 *${at}* 份 [文件 ${at}](/Users/lin/${at}.pdf)`,
  )
  // The extra blank lines before the last word lie between blocks and have to be copied over from
  // the source.
  const reply = `# 文件\n\n${rows.join('\n')}\n\n\n完`
  expect(replyForPeople(reply)).toBe(reply.replace(/\[([^\]]+)\]\([^)]+\)/g, '$1'))
})
