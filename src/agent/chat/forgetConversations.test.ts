/*
 * Runs forgetConversations for two of three accounts whose drafts, edits, queues and outbox
 * entries lie in the same in-memory stores, then checks that only the third account's are left. It
 * does so once for each of two key families.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { createOutboxStorage } from '#shared/outboxStorage.ts'
import { forgetConversations } from './forgetConversations.ts'
import { ComposerDraft } from './sending/ComposerDraft.ts'
import { LocalQueue } from './sending/LocalQueue.ts'

test.each([
  ['the assistant', 'tovra.chat.draft.code.host.s', 'tovra.chat.queue.code.host.s'],
  ['a native session', 'tovra.claude.draft.host.s', 'tovra.claude.queue.host.s'],
])(
  'with %s, drafts and unsent messages of one account go, those of another stay',
  async (_, draftKey, queueKey) => {
    // Both stores are in memory and passed in, so the defaults of forgetConversations for these
    // two are not used.
    const store = memoryKeyValue()
    const outbox = createOutboxStorage(memoryKeyValue())
    // Draft and queue are built anew at each use, so what is read at the end comes out of the
    // store and not from an object that still remembers it.
    const draft = (account: string) => new ComposerDraft(store, draftKey, account)
    const queue = (account: string) => new LocalQueue(store, queueKey, account)
    const sent = (account: string) => `${queueKey}.inserts.${account}`
    for (const account of ['acct-1', 'acct-2', 'acct-3']) {
      draft(account).write(`draft of ${account}`)
      store.set(`${draftKey}.edits.${account}`, 'half an edit')
      queue(account).add(account, { text: `queued by ${account}` })
      await outbox.set(sent(account), 'on its way')
    }
    const left = async (account: string) => [
      store.get(`${draftKey}.edits.${account}`),
      draft(account).snapshot().text,
      queue(account).snapshot().entries.length,
      await outbox.get(sent(account)),
    ]
    await forgetConversations({ account: 'acct-1' }, store, outbox)
    await forgetConversations({ account: 'acct-2' }, store, outbox)
    // The second call runs on what the first left behind; acct-3 shows that neither took more than
    // its own.
    expect(await left('acct-1')).toEqual([undefined, '', 0, undefined])
    expect(await left('acct-2')).toEqual([undefined, '', 0, undefined])
    expect(await left('acct-3')).toEqual(['half an edit', 'draft of acct-3', 1, 'on its way'])
  },
)
