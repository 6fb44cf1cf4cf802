/*
 * Checks the preview line, the fetching of a session's tail and the prefetch that fills the
 * phone's copies. Previews are made from raw records that go through readTranscript first, so
 * broken messages are tested on the same path. The fetcher gets a fake command, and the prefetch
 * gets a fake fetcher and mirror that show what was asked and written.
 */
import { expect, test, vi } from 'vitest'
import { lastMessagePreview } from './lastMessagePreview.ts'
import { readTranscript } from './readTranscript.ts'
import { makeSessionTailFetcher, prefetchSessionTails } from './sessionTails.ts'
import type { TranscriptWindow } from './transcriptWindow.ts'

const text = (words: string) => ({ type: 'text', text: words })
const advice = '可能含口误或识别误差,请结合上下文自行校准理解'
/**
 * Content is unknown on purpose, since the cases also pass plain strings and lists with null in
 * them.
 */
const user = (content: unknown, id = 'm') => ({ id, role: 'user', content })

// The limit doesn't count the ellipsis: 121 characters become 120 and the mark. In the first case
// the newest message has only a tool call, so the one before it is shown.
test.each([
  [
    'the newest message that has words',
    [user([text('first')]), user([text('last')]), user([{ type: 'tool_use' }])],
    'last',
  ],
  [
    'no marks of Markdown',
    [user('## **Bold** and\n\n- [a link](https://example.org) `code`')],
    'Bold and a link code',
  ],
  ['several parts in one line', [user([text('one'), null, text('two\nthree')])], 'one two three'],
  ['at most 120 characters', [user('好'.repeat(121))], `${'好'.repeat(120)}…`],
  ['the words that were spoken', [user([text(`[语音转写 — ${advice}]\n周五交`)])], '周五交'],
  ['nothing of nobody', [null, user(''), 7], ''],
  [
    'what was written in a private chat',
    [
      user(
        '[主人在独立 IM 私聊中给你的消息。请用 private_reply 向主人回复或汇报处理结果；可按需要分多次发送文字和附件。本体会话里的普通输出不会自动发送到私聊；发送失败或结果不明时应如实处理。]\n晚上吃什么',
        'private-im:1',
      ),
    ],
    '晚上吃什么',
  ],
])('a preview shows %s', (_, messages, preview) =>
  expect(lastMessagePreview(readTranscript({ messages })!)).toBe(preview),
)

// The sync field of the reply is missing from the result because the fetcher takes it out. The
// world isn't among the params either, as it is sent only for a workspace.
test.each([
  ['the whole record of an old computer', false, { id: 's', tail: 40 }],
  ['only what is looked at of a newer one', true, { id: 's', tail: 40, lean: 1, sync: {} }],
])('asks for %s', async (_, takesDeltas, params) => {
  const command = vi.fn(async () => ({ id: 's', revision: 4, messages: [user([text('hi')])], sync: {} }))
  const fetchTail = makeSessionTailFetcher({ command }, async () => takesDeltas)
  expect(await fetchTail('s', 40, 'code')).toEqual({ id: 's', revision: 4, messages: [user([text('hi')])] })
  expect(command.mock.calls).toEqual([['sessions.get', params]])
})

// These stand for an answer that is no record, one without a usable id, one that says nothing
// changed, and a failed command. The fetcher resolves to undefined for each and doesn't reject.
test.each([null, { id: 7 }, { id: 's', unchanged: true }, new Error('offline')])(
  'the answer %o brings nothing',
  async (reply) => {
    const command = async () => {
      if (reply instanceof Error) throw reply
      return reply
    }
    expect(await makeSessionTailFetcher({ command })('s', 40, 'code')).toBeUndefined()
  },
)

/**
 * For an id that isn't in stored the revision is undefined, which the prefetch takes as having no
 * copy yet.
 */
function copies(stored: Record<string, number>) {
  const written: string[] = []
  const mirror = {
    sessionRevision: async (id: string) => stored[id],
    async writeSession({ id }: TranscriptWindow) {
      written.push(id)
    },
  }
  return { written, mirror }
}

const scope = { account: 'ann', host: 'mac', world: 'code' } as const

// With equal revisions, 3 and 3, the copy is skipped, and so is one whose session tells no
// revision. A copy at 2 against 3 is fetched, as is a session without a copy. The broken one
// counts as neither, and the limit of 5 cuts off the sixth.
test('only copies that are older than the computer’s sessions are brought', async () => {
  const { written, mirror } = copies({ same: 3, older: 2, unknown: 1 })
  const sessions = [
    { id: 'same', revision: 3 },
    { id: 'older', revision: 3 },
    { id: 'unknown' },
    { id: 'broken', revision: 1 },
    { id: 'new', revision: 1 },
    { id: 'too far down', revision: 1 },
  ]
  const fetchTail = async (id: string) => {
    if (id === 'broken') throw new Error('broken')
    return { id }
  }
  const { done } = prefetchSessionTails(scope, sessions, { fetchTail, mirror }, { limit: 5 })
  expect(await done).toEqual({ fetched: 2, skipped: 2 })
  expect(written).toEqual(['older', 'new'])
})

// The fetcher can use prefetch already, because the stored revision is awaited before the first
// fetch and the constant is set by then. The window fetched for a is thrown away, and b is never
// asked for.
test('nothing is written once nobody wants it any more', async () => {
  const { written, mirror } = copies({})
  const fetchTail = vi.fn(async (id: string) => {
    prefetch.cancel()
    return { id }
  })
  const prefetch = prefetchSessionTails(scope, [{ id: 'a' }, { id: 'b' }], { fetchTail, mirror })
  expect(await prefetch.done).toEqual({ fetched: 0, skipped: 0 })
  expect([written, fetchTail.mock.calls.length]).toEqual([[], 1])
})
