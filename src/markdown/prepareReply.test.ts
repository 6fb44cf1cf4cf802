import { expect, test, vi } from 'vitest'
import { highlighterOf } from './code/highlighter.ts'
import { prepareReply } from './prepareReply.ts'
import { typesetter } from './typesetter.ts'

test.each([
  ['formulas', '直角三角形满足 $a^2 + b^2 = c^2$。', typesetter],
  ['code', '```kotlin\nval a = 1\n```', highlighterOf('kotlin')],
])('what draws %s is there before anybody sees the reply', async (_, reply, drawer) => {
  prepareReply(reply)
  await vi.waitFor(() => expect(drawer.snapshot()).toBeDefined())
})
