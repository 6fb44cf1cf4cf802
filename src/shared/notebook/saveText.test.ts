/*
 * Checks saving a note against a stubbed fetch: what is sent, when a second attempt follows, which
 * failures are final, and when a later save reuses the same note. Each stub hands out prepared
 * answers in turn, and the tests read the sent notes back from the recorded calls. Identity
 * matters most here, since equal ids are what keep a repeated save from making a second note.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { RequestKeys } from '../RequestKeys.ts'
import { saveTextToNotebook } from './saveText.ts'

/**
 * The two slashes at the end must both go before the path is added.
 */
const relay = { account: 'ann', baseUrl: 'https://relay.example.org//', token: 'secret' }
const keys = () => new RequestKeys({ store: memoryKeyValue() })
/**
 * By default each save gets fresh keys, so a test that wants two saves to share their ids has to
 * pass its own.
 */
const save = (text = '第一行\n第二行', kept = keys()) => saveTextToNotebook(relay, '来自于AI', text, kept)

type Note = { id: string; mutationId: string; content: { title: string; body: string } }
const sent = (call: Parameters<typeof fetch>) => JSON.parse(call[1]!.body as string) as Note

/**
 * Echoes the id of the note with revision 1, the only receipt that a save accepts.
 */
const receipt = (...call: Parameters<typeof fetch>) => Response.json({ id: sent(call).id, revision: 1 })

/** Answers the calls in turn. */
function relayAnswers(...answers: ((...call: Parameters<typeof fetch>) => Response | Promise<Response>)[]) {
  // A call beyond the prepared answers finds none to run and rejects.
  const fetched = vi.fn(async (...call: Parameters<typeof fetch>) => answers.shift()!(...call))
  vi.stubGlobal('fetch', fetched)
  return fetched
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('the note carries its tag, its text and a title without half an emoji', async () => {
  const fetched = relayAnswers(receipt)
  // With the emoji the title has 100 code points but 101 UTF-16 units, so a cut by units would
  // split the emoji.
  await save(`\n  ${'字'.repeat(99)}😀更多\n第二行 `)
  const call = fetched.mock.calls[0]!
  expect(call[0]).toBe('https://relay.example.org/app/notebook')
  expect(call[1]?.headers).toMatchObject({ authorization: 'Bearer secret' })
  const { title, body } = sent(call).content
  expect(title).toBe(`${'字'.repeat(99)}😀`)
  const about = encodeURIComponent('{"folder":"","tags":["来自于AI"]}')
  expect(body).toBe(`<!-- tovra-notebook-v1 ${about} -->\n${'字'.repeat(99)}😀更多\n第二行`)
})

test('a broken connection is tried once more with the same note', async () => {
  const broken = () => Promise.reject(new TypeError('Failed to fetch'))
  const fetched = relayAnswers(broken, receipt)
  await save()
  // Compares the whole notes, so the mutation id has to be the same as well.
  const [first, second] = fetched.mock.calls.map(sent)
  expect(second).toEqual(first)
  relayAnswers(
    () => new Response(new ReadableStream({ start: (body) => body.error(new TypeError()) })),
    receipt,
  )
  await save()
  relayAnswers(broken, broken)
  await expect(save()).rejects.toThrow('Failed to fetch')
})

// The number is that of different note ids over both saves. Silence makes four calls with one id,
// a 502 two calls with one id, and a 403 two calls with two ids.
test.each([
  ['silence makes', () => Promise.reject(new TypeError('Failed to fetch')), 1],
  ['trouble behind the relay makes', async () => new Response('', { status: 502 }), 1],
  ['a refusal doesn’t make', async () => new Response('', { status: 403 }), 2],
])('%s the next save the same note', async (_, answer, notes) => {
  const kept = keys()
  const fetched = vi.fn<typeof fetch>(answer)
  vi.stubGlobal('fetch', fetched)
  await save('茶', kept).catch(() => {})
  await save('茶', kept).catch(() => {})
  expect(new Set(fetched.mock.calls.map((call) => sent(call).id)).size).toBe(notes)
})

test.each([
  [413, {}, '内容过长，请选择一段文字再保存'],
  [403, { error: '笔记本已满' }, '笔记本已满'],
  [500, '<html>', '笔记保存失败 (HTTP 500)'],
  [200, { id: 'another', revision: 1 }, '无效的笔记保存回执'],
])('status %i with %j is final: %s', async (status, reply, message) => {
  const body = typeof reply === 'string' ? reply : JSON.stringify(reply)
  const fetched = relayAnswers(() => new Response(body, { status }))
  await expect(save()).rejects.toThrow(message)
  expect(fetched).toHaveBeenCalledOnce()
})

test('a relay that stays silent is named after the second attempt', async () => {
  // The signal is aborted from the start, so the test needn't wait for the real time limit.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() =>
    AbortSignal.abort(new DOMException('', 'TimeoutError')),
  )
  const silent = (_: unknown, init?: RequestInit) => Promise.reject(init?.signal?.reason)
  const fetched = relayAnswers(silent, silent)
  await expect(save()).rejects.toThrow('笔记保存超时，请在笔记本中查看同步结果')
  expect(fetched).toHaveBeenCalledTimes(2)
})

test('blank text is refused without a request', async () => {
  const fetched = relayAnswers()
  await expect(save(' \n ')).rejects.toThrow('没有可保存的文字')
  expect(fetched).not.toHaveBeenCalled()
})
