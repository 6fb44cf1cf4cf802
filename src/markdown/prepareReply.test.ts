/*
 * Runs prepareReply against the real highlighter and the real katex, and looks at what is ready
 * afterwards without drawing anything. prepareReply hands back nothing to await, so the tests poll
 * until the work has shown up.
 */
import katex from 'katex'
import { expect, test, vi } from 'vitest'
import { highlighterOf } from './code/highlighter.ts'
import { prepareReply } from './prepareReply.ts'

test('the colours of code are there before anybody sees the reply, but not for code that could stop the app', async () => {
  prepareReply('```kotlin\nval a = 1\n```')
  await vi.waitFor(() => expect(highlighterOf('kotlin').snapshot()).toBeDefined())
  const highlight = highlighterOf('kotlin').snapshot()!
  // Length alone doesn't rule code out: these 10,000 letters are coloured, while the single word
  // of 2000 below gives undefined.
  expect(highlight('val a = 1 '.repeat(1000))).toContain('class=')
  expect(highlight(`val a = ${'a'.repeat(2000)}`)).toBeUndefined()

  prepareReply('```md\n**a**\n```')
  await vi.waitFor(() => expect(highlighterOf('md').snapshot()).toBeDefined())
  const highlightMarkdown = highlighterOf('md').snapshot()!
  expect(highlightMarkdown('**a** [b](c) '.repeat(300))).toContain('class=')
  expect(highlightMarkdown('[a]( '.repeat(801))).toBeUndefined()
})

test('formulas are set before anybody sees the reply, but none that could stop the app', async () => {
  // The spy still calls through to katex, so its calls list the formulas that were really set.
  const set = vi.spyOn(katex, 'renderToString')
  prepareReply('满足 $a^2$。\n\n- 其中 $\\def\\a{b}$\n- 也有 $c$\n\n$$\na + b\n$$')
  // Sorted, because blocks are prepared side by side and may finish in another order. The formula
  // with \def is missing because the typesetter turns it down before it reaches katex.
  await vi.waitFor(() =>
    expect(set.mock.calls.map(([formula]) => formula).sort()).toEqual(['a + b', 'a^2', 'c']),
  )
})
