/*
 * Chooses what the inbox shows from the store's `opened`: the list while nothing is open, a
 * browser takeover, or a sheet around a single request. The store alone decides this, so going
 * back means calling `store.showList`, which both opened views receive. Keys made from the
 * request's identity give each request a fresh component, so no local state passes from one to the
 * next.
 */
import { useTr } from '#i18n/locale.ts'
import { Badge } from '#ui/kit/Badge.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { AttentionInboxStore } from './AttentionInboxStore.ts'
import { InboxList } from './InboxList.tsx'
import { InboxTakeover } from './InboxTakeover.tsx'
import { OpenedRequest } from './OpenedRequest.tsx'

/** Above all that may be open in the conversation behind it, such as a picture. */
const layer = 22

/** What every assistant waits for, over the whole app. */
export function InboxSheet({ store, close }: { store: AttentionInboxStore; close: Close }) {
  const tr = useTr()
  const opened = useStore(store, ({ opened }) => opened)
  // Interrupted entries are in the store too, but only pending ones add to the badge.
  const count = useStore(
    store,
    ({ entries }) => entries.filter(({ item }) => item.state === 'pending').length,
  )
  if (!opened) {
    return (
      <Sheet title={tr('待处理')} note={<Badge count={count} />} close={close} zIndex={layer}>
        <InboxList store={store} />
      </Sheet>
    )
  }
  // An outbound call goes first: a question that has both is confirmed in the ordinary sheet. The
  // item is required because the takeover view answers with it.
  if (opened.item && opened.question?.browserTakeover && !opened.question.outboundCall)
    return <InboxTakeover key={opened.question.browserTakeover.id} store={store} opened={opened} />
  // Until the item has been read its state is unknown; it then counts as pending, so the sheet
  // doesn't claim that the request has ended.
  const state = opened.item?.state ?? 'pending'
  const title = state === 'interrupted' ? '任务已中断' : state === 'pending' ? '处理请求' : '通知已结束'
  const subtitle = state === 'pending' ? '回应后，AI 会接着处理任务' : '会话记录保留，可回原会话查看'
  return (
    <Sheet title={tr(title)} subtitle={tr(subtitle)} close={close} back={store.showList} zIndex={layer}>
      <OpenedRequest key={`${opened.host}\0${opened.id}`} store={store} opened={opened} />
    </Sheet>
  )
}
