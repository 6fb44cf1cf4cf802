import { beforeEach, expect, test } from 'vitest'
import type { Answer } from '#relay/http/askRelay.ts'
import { hasArrived, type LostPaper, sendOnce, type Written } from './sendOnce.ts'

const paper = { title: '排班', body: '下周一起两班' }
const silence: Answer = { error: '网络错误' }
const day = 86_400_000

/**
 * Both rows read like the paper: one is ruled out because it was on the screen, the other because
 * it is a day old and the clock allowance is 12 hours.
 */
let known: (Written & { id: string; createdAt: number })[]
let lost: LostPaper | undefined
let asked: string[]

beforeEach(() => {
  const now = Date.now()
  known = [
    { ...paper, id: 'shown', createdAt: now },
    { ...paper, id: 'yesterday', createdAt: now - day },
  ]
  lost = undefined
  asked = []
})

const add = (id: string, written: Written = paper) => known.push({ ...written, id, createdAt: Date.now() })

/** A relay that does, or doesn't do, what it is asked for, whatever it answers. */
const send = (answer: Answer, arrives: boolean, written: Written = paper, isListed = true) =>
  sendOnce(written, {
    lost,
    keep: (next) => {
      lost = next
    },
    shown: [{ id: 'shown' }],
    // Logged before it can fail, so that a look in vain counts as well.
    newest: async () => {
      asked.push('look')
      if (!isListed) throw new Error('公告暂时无法加载')
      return [...known]
    },
    send: async () => {
      asked.push('send')
      if (arrives) add('new', written)
      return answer
    },
  })

test.each([
  ['a plain yes', { ok: {} }, true, undefined, ['send']],
  ['a refusal', { status: 403, error: '没有权限' }, false, { text: '没有权限' }, ['send']],
  ['a lost yes', silence, true, undefined, ['send', 'look']],
  ['trouble behind the relay', { status: 502, error: 'HTTP 502' }, true, undefined, ['send', 'look']],
])('%s is certain, and a look is taken only in doubt', async (_, answer, arrives, outcome, requests) => {
  expect(await send(answer, arrives)).toEqual(outcome)
  expect([lost, asked]).toEqual([undefined, requests])
})

// The second try can't read the list, so it stays unconfirmed and sends nothing; once 'late' is
// listed, the third finds it and clears `lost`. Hence `kept`, which puts the doubt back for each
// changed text. Over all five calls only the first one sends.
test('what arrives after all isn’t sent again, also when the text is another one by then', async () => {
  const trouble = await send(silence, false)
  expect(trouble).toEqual({ text: expect.stringMatching(/^网络错误 结果未确认/), isUnconfirmed: true })
  expect(await send({ ok: {} }, true, paper, false)).toMatchObject({ isUnconfirmed: true })
  add('late')
  const kept = lost
  expect(await send({ ok: {} }, true)).toBeUndefined()
  lost = kept
  for (const changes of [{ body: '改了' }, { to: ['zhou'] }]) {
    lost = kept
    expect((await send({ ok: {} }, true, { ...paper, ...changes }))?.text).toMatch(/^之前的内容已经提交/)
  }
  expect(asked.filter((request) => request === 'send')).toHaveLength(1)
})

// The lost one is found, but 24 hours lie between, more than the 12 of `againMs`. So the first
// call only says that the earlier one is there, and the second, with nothing lost any more, sends.
test('the same text on the next day is another paper, though nobody knew of the first', async () => {
  const sentAt = Date.now() - day
  const yesterdays = { what: { ...paper, sentAt }, earlier: ['shown'] }
  known = [{ ...paper, id: 'yesterday', createdAt: sentAt }]
  lost = yesterdays
  expect((await send({ ok: {} }, true))?.text).toMatch(/^之前的内容已经提交/)
  expect(await send({ ok: {} }, true)).toBeUndefined()
  expect([lost, asked]).toEqual([undefined, ['look', 'send']])
})

// A row 1 second after sending passes; one from 10 hours before doesn't, since hasArrived allows
// 60 seconds where sendOnce would allow 12 hours.
test.each([
  ['which was sent', '无', 1000, true],
  ['unless it was changed since', '无，休假', 1000, false],
  ['but not for last night’s, which reads the same and wasn’t on the screen', '无', -10 * 3_600_000, false],
])('what is listed later is taken for the draft, %s', (_, body, after, isThere) => {
  const sentAt = Date.now()
  const lost = { what: { title: '', body: '无', to: ['lin'], sentAt }, earlier: [] }
  const row = { id: 'r1', body: '无', createdAt: sentAt + after }
  expect(hasArrived({ title: '', body, to: ['lin'], lost }, [row])).toBe(isThere)
  // Recipients are compared between the draft and what was sent, as rows needn't carry them: one
  // more person makes another paper.
  expect(hasArrived({ title: '', body, to: ['lin', 'zhou'], lost }, [row])).toBe(false)
})
