import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import type { AttentionInboxStore } from './AttentionInboxStore.ts'
import { attentionItemTitle, attentionSessionLabel } from './itemTexts.ts'

/** What has waited for longer is known by its number on the tab. */
const newMs = 60_000
/** By then a conversation in sight has told of it itself. */
const settledMs = 1000

/** Those that their conversations have told of. */
export const toldRequests = new RecentIds()

/** Tells those who don't see it that an assistant waits whose conversation is out of sight. */
export function tellRequests(store: AttentionInboxStore, clock: Clock, announce: (words: string) => void) {
  const seen = new RecentIds()
  const waiting = () => store.snapshot().entries.filter(({ item }) => item.state === 'pending')
  const tell = (id: string) => {
    const entry = waiting().find(({ item }) => item.id === id)
    if (!entry || toldRequests.has(id)) return
    announce(`${attentionItemTitle(entry.item, tr)} · ${attentionSessionLabel(entry.item, tr)}`)
  }
  return store.subscribe(() => {
    for (const { item } of waiting()) {
      if (seen.has(item.id)) continue
      seen.add(item.id)
      if (clock.now() - item.at < newMs) clock.after(settledMs, () => tell(item.id))
    }
  })
}
