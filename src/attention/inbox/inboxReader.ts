import type { AttentionInbox } from '#ui/attention/attentionInbox.ts'
import type { AttentionInboxStore } from './AttentionInboxStore.ts'

/** What the screens see of the inbox: another record only when one of its requests differs. */
export function inboxReader(store: AttentionInboxStore) {
  let last: { key: string; inbox: AttentionInbox } | undefined
  return () => {
    const entries = store.snapshot().entries.filter(({ item }) => item.state === 'pending')
    const key = JSON.stringify(
      entries.map(({ host, item: { id, revision, sessionId, label } }) => [
        host,
        id,
        revision,
        sessionId,
        label,
      ]),
    )
    if (last?.key !== key) last = { key, inbox: { count: entries.length, entries, open: store.open } }
    return last.inbox
  }
}
