/*
 * Drives ForwardLedger against an in-memory store and a scripted relay, and checks which requests
 * leave, with which ids and bodies, and what the user would be told. The ledgers helper builds the
 * shared pieces: tests push replies, send through a ledger, then look at what was recorded as
 * sent. Opening another ledger over the same store stands for a restart of the app. The table at
 * the end checks the wording of forwardTrouble by itself.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { RequestKeys } from '#shared/RequestKeys.ts'
import { ForwardLedger } from './ForwardLedger.ts'
import { forwardTrouble } from './forwardReplies.ts'

/**
 * Returns the text as it is, so expectations can name the source strings.
 */
const tr = (text: string) => text
const delivered: Answer = { ok: { conv: 'd:1', seq: 4 } }
const lost: Answer = { error: 'network' }

/**
 * With recovers set to false, the question about an earlier forward is answered with no.
 */
function ledgers(recovers = true) {
  const store = memoryKeyValue()
  const sent: Record<string, unknown>[] = []
  const recover = vi.fn(async (_: boolean) => recovers)
  const replies: Answer[] = []
  const post = async (body: object) => {
    sent.push(body as Record<string, unknown>)
    // Replies are used up in the order pushed; once none is left, every post counts as delivered.
    return replies.shift() ?? delivered
  }
  // Each call starts with an empty part map and new RequestKeys, so only what the store holds
  // carries over.
  const open = (isCurrent = () => true) => new ForwardLedger(recover, isCurrent, new RequestKeys({ store }))
  return { open, post, recover, replies, sent, store }
}

test('a part that may have arrived is tried with its first id and words, and not at all once it has', async () => {
  const { open, post, replies, sent, store } = ledgers()
  const ledger = open()
  replies.push(lost, { ok: {} })
  expect(forwardTrouble(await ledger.send(['me', 'a'], { body: 'tea' }, post), '', tr)).toMatch(
    '转发结果未知',
  )
  expect(forwardTrouble(await ledger.send(['me', 'a'], { body: 'tea' }, post), '', tr)).toMatch(
    '转发结果未知',
  )
  // The part from the first try is still in memory, so its stored body 'tea' goes out and 'coffee'
  // is dropped.
  expect(await ledger.send(['me', 'a'], { body: 'coffee' }, post)).toBe(delivered)
  expect(await ledger.send(['me', 'a'], { body: 'tea' }, post)).toEqual({ ok: { ok: true } })
  expect(sent).toHaveLength(3)
  expect(new Set(sent.map(({ id }) => id)).size).toBe(1)
  expect(sent.map(({ body }) => body)).toEqual(['tea', 'tea', 'tea'])

  await ledger.send(['me', 'b'], { body: 'tea' }, post)
  // The recipient belongs to the part's name, so the same words to 'b' get an id of their own.
  expect(sent[3]!.id).not.toBe(sent[0]!.id)
  ledger.finishConfirmed()
  expect(store.keys()).toEqual([])
})

test('after a restart the user is asked: the same goes out with the same id, something else with another', async () => {
  const { open, post, recover, replies, sent } = ledgers()
  replies.push(lost, lost, lost)
  await open().send(['me', 'a'], { body: 'tea' }, post)
  await open().send(['me', 'a'], { body: 'tea' }, post)
  expect(recover).toHaveBeenLastCalledWith(false)
  await open().send(['me', 'a'], { body: 'coffee' }, post)
  expect(recover).toHaveBeenLastCalledWith(true)
  // Three lost tries give ids X, X, Y: the unchanged body keeps its id, the changed one gets a new
  // one.
  const [first, second, third] = sent.map(({ id }) => id)
  expect(second).toBe(first)
  expect(third).not.toBe(first)

  await open().send(['me', 'a'], { body: 'coffee' }, post)
  expect(await open().send(['me', 'a'], { body: 'coffee' }, post)).toEqual({ ok: { ok: true } })
  expect(sent).toHaveLength(4)
})

test('what was refused for certain is asked about no more, and goes out as something new', async () => {
  const { open, post, recover, replies, sent } = ledgers()
  replies.push({ error: '你们不是好友', status: 409 })
  await open().send(['me', 'a'], { body: 'tea' }, post)
  expect(await open().send(['me', 'a'], { body: 'tea' }, post)).toBe(delivered)
  expect(recover).not.toHaveBeenCalled()
  expect(sent[1]!.id).not.toBe(sent[0]!.id)
})

test('who refuses to go on sends nothing', async () => {
  const { open, post, replies, sent } = ledgers(false)
  replies.push(lost)
  await open().send(['me', 'a'], {}, post)
  expect(forwardTrouble(await open().send(['me', 'a'], {}, post), '', tr)).toMatch('转发结果未知')
  expect(sent).toHaveLength(1)
})

test('nothing goes out for somebody who signed in meanwhile', async () => {
  const { open, post, sent } = ledgers()
  let isCurrent = true
  const ledger = open(() => isCurrent)
  const reply = ledger.send(['me', 'a'], {}, post)
  // send has passed its first sign-in check by now and is waiting for the keys, so a later check
  // must catch this.
  isCurrent = false
  expect(await reply).toMatchObject({ status: 401 })
  expect(sent).toEqual([])
})

test.each([
  ['the relay refuses', { error: '你们不是好友', status: 409 }, '你们不是好友'],
  ['it says nothing more', { error: '', status: 403 }, '转发失败'],
  ['it is in trouble', { error: 'x', status: 503 }, '转发结果未知，请保留当前页面并重试确认'],
  ['it took too long', { error: 'x', status: 408 }, '转发结果未知，请保留当前页面并重试确认'],
  ['it was delivered', delivered, undefined],
])('%s', (_, reply, text) => expect(forwardTrouble(reply, '转发失败', tr)).toBe(text))
