import { beforeEach, expect, test, vi } from 'vitest'
import type { Answer } from '#relay/http/askRelay.ts'
import { type LostPaper, sendOnce, type Written } from './sendOnce.ts'

const paper = { title: '排班', body: '下周一起两班' }
const silence: Answer = { error: '网络错误' }

let known: (Written & { id: string })[]
let lost: LostPaper | undefined
let sent: number

beforeEach(() => {
  known = [{ ...paper, id: 'old' }]
  lost = undefined
  sent = 0
})

/** A relay that does, or doesn't do, what it is asked for, whatever it answers. */
const send = (answer: Answer, arrives: boolean | 2, written = paper) =>
  sendOnce(written, {
    lost,
    keep: (next) => {
      lost = next
    },
    newest: async () => [...known],
    send: async () => {
      sent++
      if (arrives) known.push({ ...written, id: `new ${sent}` })
      if (arrives === 2) known.push({ ...written, id: 'twin' })
      return answer
    },
    remove: async (id) => {
      known = known.filter((one) => one.id !== id)
    },
  })

test.each([
  ['a plain yes', { ok: {} }, true, undefined],
  ['a lost yes', silence, true, undefined],
  ['trouble behind the relay', { status: 502, error: 'HTTP 502' }, true, undefined],
  ['a refusal', { status: 403, error: '没有权限' }, false, '没有权限'],
])('%s is certain', async (_, answer, arrives, outcome) => {
  expect(await send(answer, arrives)).toBe(outcome)
  expect(lost).toBeUndefined()
})

test('of two that a broken line has made of one, one stays', async () => {
  expect(await send({ ok: {} }, 2)).toBeUndefined()
  await vi.waitFor(() => expect(known.map(({ id }) => id)).toEqual(['old', 'new 1']))
})

test('what arrives after all isn’t sent again, also when the text is another one by then', async () => {
  expect(await send(silence, false)).toMatch(/^网络错误 结果未确认/)
  known.push({ ...paper, id: 'late' })
  const kept = lost
  expect(await send({ ok: {} }, true)).toBeUndefined()
  lost = kept
  expect(await send({ ok: {} }, true, { ...paper, body: '改了' })).toMatch(/^之前的内容已经提交/)
  expect(sent).toBe(1)
})
