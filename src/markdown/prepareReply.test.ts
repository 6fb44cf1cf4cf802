import katex from 'katex'
import { expect, test, vi } from 'vitest'
import { highlighterOf } from './code/highlighter.ts'
import { prepareReply } from './prepareReply.ts'

test('the colours of code are there before anybody sees the reply', async () => {
  prepareReply('```kotlin\nval a = 1\n```')
  await vi.waitFor(() => expect(highlighterOf('kotlin').snapshot()).toBeDefined())
})

test('formulas are set before anybody sees the reply, but none that could stop the app', async () => {
  const set = vi.spyOn(katex, 'renderToString')
  prepareReply('满足 $a^2$。\n\n- 其中 $\\def\\a{b}$\n- 也有 $c$\n\n$$\na + b\n$$')
  await vi.waitFor(() =>
    expect(set.mock.calls.map(([formula]) => formula).sort()).toEqual(['a + b', 'a^2', 'c']),
  )
})
