/*
 * Tests which chats are listed, in which order, and what their rows say of the last message. The
 * helpers build small conversations through readConversation, so a case states only what matters
 * to it. The functions under test are pure, which is why no server or page is needed.
 */
import { expect, test } from 'vitest'
import { type ImConversation, readConversation } from '#shared/im/conversations.ts'
import { chatEntries } from './chatEntries.ts'
import { chatPreview, privatePreview } from './chatPreview.ts'

/**
 * A direct chat unless more says otherwise; later keys replace the defaults.
 */
const row = (id: string, more: object = {}): ImConversation =>
  readConversation({ id, kind: 'direct', peer: id, ...more })!
const last = (more: object) => ({ seq: 1, id: 'm', sender: 'lin', type: 'text', body: 'hi', at: 5, ...more })

test('the list: one’s own files first, then what is pinned, then the newest; who is gone is not in it', () => {
  const rows = [
    row('old', { last: last({ at: 1 }) }),
    row('mia', { kind: 'colleague-private', colleagueId: 'mia', last: last({ at: 9 }) }),
    row('gone', { kind: 'colleague-private', colleagueId: 'x' }),
    row('new', { last: last({ at: 9 }) }),
    row('desk', { kind: 'assistant-private', assistantHostId: 'desk', pinned: true }),
    row('pinned', { pinned: true, last: last({ at: 1 }) }),
    row('files', { kind: 'self', system: 'file-transfer' }),
    row('away', { kind: 'assistant-private', assistantHostId: 'sold' }),
    row('sky', { kind: 'assistant-private', assistantHostId: 'cloud-1' }),
  ]
  // Runs the same rows with different knowledge of the partners.
  const ids = (known: Parameters<typeof chatEntries>[1]) => chatEntries(rows, known).map(({ id }) => id)
  // “files” has priority 2, “pinned” and “desk” have 1, the rest 0. “desk” has no message and
  // counts as time 0, so it follows “pinned” at 1. “new” and “mia” are both at 9, where a person
  // goes before an AI.
  const sorted = ['files', 'pinned', 'desk', 'new', 'mia', 'old']
  const known = { colleagues: [{ id: 'mia' }], hosts: [{ device: 'desk' }] }
  expect(ids({ ...known, clouds: [] })).toEqual(sorted)
  // While the cloud workspaces are unknown “sky” stays listed; “away” is still dropped, as the
  // computers are known.
  expect(ids({ ...known, clouds: undefined })).toEqual([...sorted, 'sky'])
  // A workspace found among the hosts is enough, even when the list of clouds is read and empty,
  // since both lists form one set.
  const found = [...known.hosts, { device: 'cloud-1' }]
  expect(ids({ ...known, hosts: found, clouds: [] })).toEqual([...sorted, 'sky'])
  // With nothing known nothing is dropped. All three are at time 0, so the colleague goes first
  // and the two assistants keep their order.
  expect(ids({ colleagues: undefined, hosts: undefined, clouds: undefined })).toEqual([
    ...sorted,
    'gone',
    'away',
    'sky',
  ])
})

const around = {
  me: 'ann',
  blocked: new Set(['zed']),
  // Capitals show in the results whether a name went through this function: “LIN” did, the AI's
  // “zed” did not.
  displayNameOf: (account: string) => account.toUpperCase(),
  isBot: (account: string) => account === 'wiki',
  tr: (text: string) => text,
  now: 1000,
}

// Each case gives its name, the changes to the last message, and the whole expected preview. The
// key group isn't part of the message: it is taken out and turns the chat into a group. Only
// agent:1 has a face profile, so agent:2 shows the general name.
test.each<[string, object, object]>([
  ['text is cut, and says so', { body: 'x'.repeat(50) }, { text: `${'x'.repeat(40)}…` }],
  ['a sender is named in a group', { group: true }, { sender: 'LIN', isBot: false, text: 'hi' }],
  ['so is the user', { group: true, sender: 'Ann' }, { sender: '我', text: 'hi' }],
  [
    'an AI by what it calls itself',
    { group: true, sender: 'Mia', agent: true },
    { sender: 'Mia', text: 'hi' },
  ],
  [
    'an AI colleague by name',
    { group: true, sender: 'agent:1', agent: true },
    { sender: '小满', text: 'hi' },
  ],
  [
    'one whose name isn’t known by what it is',
    { group: true, sender: 'agent:2', agent: true },
    { sender: 'AI同事', text: 'hi' },
  ],
  ['a bot has its mark', { group: true, sender: 'wiki' }, { sender: 'WIKI', isBot: true, text: 'hi' }],
  ['blocked people are not heard', { group: true, sender: 'zed' }, { text: '已屏蔽的消息' }],
  [
    'their AI is, as in the chat itself',
    { group: true, sender: 'zed', agent: true },
    { sender: 'zed', text: 'hi' },
  ],
  [
    'nobody speaks a notice',
    { group: true, type: 'system', body: 'lin 退出了群聊' },
    { text: 'LIN 退出了群聊' },
  ],
  ['a withdrawn message says so', { group: true, type: 'revoke', body: '12' }, { text: '[已撤回]' }],
  ['code is not read out', { type: 'code', body: '{"lang":"js","code":"x"}' }, { text: '[代码]' }],
  ['files end', { type: 'file', body: '{}', mediaExpired: true }, { text: '文件已过期' }],
  ['something unknown and empty', { type: 'poll', body: '' }, { text: '[消息]' }],
])('%s', (_, { group = false, ...message }: { group?: boolean }, preview) =>
  expect(
    chatPreview(
      row(group ? 'g:c' : 'c', {
        kind: group ? 'group' : 'direct',
        last: last(message),
        faceProfiles: { 'agent:1': { name: '小满' } },
      }),
      around,
    ),
  ).toEqual(preview),
)

// 50 characters stay 50 here, where chatPreview would cut them to 40.
test('without messages each chat says what it is for, and a chat with an AI nothing', () => {
  expect(chatPreview(row('c'), around).text).toBe('(还没有消息)')
  const files = row('f', { kind: 'self', system: 'file-transfer' })
  expect(chatPreview(files, around).text).toBe('文件仅保留3天，请及时下载保存')
  expect(privatePreview(row('p'), around)).toBe('')
  expect(privatePreview(row('p', { last: last({ body: 'x'.repeat(50) }) }), around)).toHaveLength(50)
})
