import { expect, test, vi } from 'vitest'
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import type { Messaging } from '../data/Messaging.ts'
import { exportChatHistory, historyText, readHistory } from './exportChatHistory.ts'
import { historyFileName } from './historyFileName.ts'

vi.mock('#files/phone/smallFiles.ts', () => ({ saveFileFromBase64: vi.fn() }))

const message = (seq: number) => ({
  seq,
  id: `m${seq}`,
  sender: 'lin',
  type: 'text',
  body: `第 ${seq} 条`,
  at: 0,
})

/** A relay with so many messages, which can't be reached after some requests. */
function relay(count: number, failsAfter = Number.POSITIVE_INFINITY) {
  const asked: string[] = []
  const ask = async (_: string, path: string) => {
    const query = new URLSearchParams(path.split('?')[1])
    // push returns the new length, so with failsAfter 2 the third request is the first to fail.
    if (asked.push(path) > failsAfter) return { error: '网络错误' }
    // The bound before is exclusive: of 120 messages the first request gets 71 to 120, the second,
    // before 71, gets 21 to 70, and the third gets 1 to 20.
    const end = Math.min(Number(query.get('before')) - 1, count)
    const size = Math.min(Number(query.get('limit')), end)
    return { ok: { messages: Array.from({ length: size }, (_, at) => message(end - size + 1 + at)) } }
  }
  return { ask, asked }
}

// With exactly 100 the second page is still full, so a third, empty one is needed to know the end.
// Of 10,500 come 200 pages of 50, and one more request only asks whether there are older ones.
test.each([
  ['120', 120, 3, 120],
  ['exactly 100', 100, 3, 100],
  ['none', 0, 1, 0],
  ['more than are written', 10_500, 201, 10_000],
])('of %s messages all come, oldest first', async (_, count, requests, written) => {
  const { ask, asked } = relay(count)
  const found = await readHistory({ ask }, 'g:1')
  const seqs = found && 'messages' in found ? found.messages.map(({ seq }) => seq) : []
  expect([asked.length, seqs.length, seqs.at(-1) ?? 0]).toEqual([requests, written, count])
  expect(seqs).toEqual([...seqs].sort((a, b) => a - b))
})

test('a page that fails ends it: a part would pass for the whole', async () => {
  expect(await readHistory(relay(120, 2), 'g:1')).toEqual({ error: '网络错误' })
})

test('of a message that was withdrawn only that is written', async () => {
  // The third message withdraws the one whose seq is its body, and gets no row of its own.
  const messages = [message(1), message(2), { ...message(3), type: 'revoke', body: '1' }]
  const found = await readHistory({ ask: async () => ({ ok: { messages } }) }, 'g:1')
  expect(found).toMatchObject({ messages: [{ seq: 1, type: 'revoked', body: '' }, { seq: 2 }] })
  expect(found).toHaveProperty('messages.length', 2)
})

test('the file has a head and a line for each message, and a name that no title can bend', () => {
  const lines = historyText(
    { title: '徒步', isFileTransfer: false },
    [message(1), message(2)],
    (account) => account,
  ).split('\n')
  // Title, note, an empty line and two messages; no line tells where the file begins, as no such
  // text was passed.
  expect(lines).toHaveLength(5)
  expect(lines[4]).toMatch(/lin: 第 2 条$/)
  const own = historyText({ title: '文件传输助手', isFileTransfer: true }, [], (account) => account)
  expect([lines[1], own]).toEqual([
    expect.stringContaining('文件 7 天'),
    expect.stringContaining('文件 3 天'),
  ])
  // historyFileName turns the slashes and the colon into underscores; the two leading dots are
  // then taken off by safeFileName.
  expect(historyFileName('../../a:b')).toBe('_.._a_b-聊天记录.txt')
})

/** What is said while a chat with so many messages is exported. */
async function exported(count: number, messages = relay(count), { ctl } = testRelay('demo', {})) {
  const [showImNotice, withdraw] = [vi.fn(), vi.fn()]
  const messaging = { notice: { showImNotice, withdraw }, signIn: messages } as unknown as Messaging
  await exportChatHistory(ctl as unknown as MultiNodeController, messaging, {
    conv: 'g:1',
    title: '徒步',
    isFileTransfer: false,
  })
  return { showImNotice, withdraw }
}

test.each([
  [10_000, /^已导出$/],
  [10_001, /^已导出 .+ 起的消息，更早的不在内$/],
])('of %i messages it is said where the file begins', async (count, text) => {
  const { showImNotice } = await exported(count)
  const said = showImNotice.mock.lastCall![0]
  expect(said).toMatch(text)
  const file = atob(vi.mocked(saveFileFromBase64).mock.lastCall![0])
  // Three lines come before the messages, and a fourth when older ones were left out. Line breaks
  // can be counted in undecoded bytes, since no UTF-8 character of several bytes contains one.
  expect(file.split('\n').length - 10_000).toBe(count > 10_000 ? 4 : 3)
})

test('folders of somebody’s computer that an AI names stay out of the file', async () => {
  const answer = { ...message(1), agent: true, body: '[a.md](/Users/demo/a.md), [b](https://b.cn/c)' }
  await exported(1, { ...relay(1), ask: async () => ({ ok: { messages: [answer] } }) })
  expect(atob(vi.mocked(saveFileFromBase64).mock.lastCall![0])).toMatch(
    /lin: a\.md, \[b]\(https:\/\/b\.cn\/c\)$/,
  )
})

test('who said what is told of two people of one name, too', async () => {
  const phone = testRelay('demo', {})
  const contacts = contactsFor(phone.ctl as unknown as MultiNodeController)
  const nicknames = new Map(['w1', 'w2'].map((account) => [account, '王伟']))
  vi.spyOn(contacts, 'snapshot').mockReturnValue({ ...contacts.snapshot(), nicknames })
  const messages = ['w1', 'w2', 'lin'].map((sender, at) => ({ ...message(at + 1), sender, body: 'ok' }))
  // The same phone is handed on, so that the export meets the contacts that are spied on above.
  await exported(1, { ...relay(1), ask: async () => ({ ok: { messages } }) }, phone)
  // atob gives one character for each byte, so the Chinese names have to be decoded from UTF-8
  // before they can be compared.
  const bytes = Uint8Array.from(atob(vi.mocked(saveFileFromBase64).mock.lastCall![0]), (byte) =>
    byte.charCodeAt(0),
  )
  const lines = new TextDecoder().decode(bytes).split('\n').slice(-3)
  expect(lines.map((line) => line.replace(/^\[.*?\] /, ''))).toEqual([
    '王伟 (w1): ok',
    '王伟 (w2): ok',
    'lin: ok',
  ])
})

test('a share sheet that is dismissed is neither a failure nor an export', async () => {
  vi.mocked(saveFileFromBase64).mockRejectedValueOnce(new DOMException('Share canceled', 'AbortError'))
  const { showImNotice, withdraw } = await exported(1)
  expect(showImNotice.mock.calls).toEqual([['正在导出…']])
  expect(withdraw).toHaveBeenCalledWith('正在导出…')
})
