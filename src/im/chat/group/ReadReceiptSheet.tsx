/*
 * Shows in two tabs who has read a message and who hasn't. The sheet polls the roster and the
 * group's read marks, and shows a waiting text until the marks reach the message. Then it narrows
 * the members to those who count for this message, splits them by tab, searches, sorts and cuts
 * them to a growing page. Tab and page size share one state, changed through show.
 */
import { useRef, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import { readReceiptCount } from '#shared/im/readReceipts.ts'
import { useOpenHaptic } from '#ui/haptics.ts'
import { Button } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { useIm } from '../../Im.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import styles from './group.module.css'
import { useGroup } from './useGroup.ts'

const receiptPageSize = 35
/** Nothing else tells that the relay answers again. */
const retryMs = 4000
/**
 * Compared with a strict greater-than: 15 people get no search field, 16 do.
 */
const searchedFrom = 15

type Tab = 'read' | 'unread'

/** Who has read one of the user's messages in a group, and who hasn't. */
export function ReadReceiptSheet({ layer: { message }, onClose }: LayerProps<'readers'>) {
  const tr = useTr()
  const locale = useLocale()
  const { ctl, messaging } = useIm()
  const { displayNameOf, distinctionOf } = useContactNameResolver(ctl)
  const { group } = useGroup()
  const reads = messaging.reads.of(group.conv)
  const { receipts } = useStore(reads)
  // Receipts that end before the message can't tell anything about it. With receipts through 40,
  // message 42 is still pending, and listing it would show everyone as not having read it.
  const isPending = !receipts || message.seq > receipts.through
  const ask = () => Promise.all([group.loadRoster(), reads.refreshGroupReads()])
  useVisiblePolling(ask, retryMs, isPending)
  const top = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState({ tab: 'unread' as Tab, count: receiptPageSize })
  const search = useSearchBox()
  useOpenHaptic()
  // Whatever changes the list starts it again at one page and scrolls to the top. Asking for more
  // passes a count, say 70 after 35, which overrides the reset and leaves the scroll position
  // alone.
  const show = (changes: Partial<typeof shown>) => {
    setShown({ ...shown, count: receiptPageSize, ...changes })
    if (!changes.count) top.current?.scrollIntoView({ block: 'nearest' })
  }
  if (isPending) {
    return (
      <Sheet title={tr('阅读情况')} close={onClose}>
        <p className={styles.waiting}>{tr('加载中…')}</p>
      </Sheet>
    )
  }
  const { count, tab } = shown
  // Whoever joined after the message was sent belongs to neither tab.
  const present = receipts.members.filter(({ joinedAt }) => joinedAt <= message.at)
  // The unread number on the tab is what remains of those present: 20 present and 12 read leave 8.
  const { read } = readReceiptCount(receipts.members, message)
  const sought = search.applied.toLocaleLowerCase(locale)
  // The comparison binds before the ===, so each member falls into exactly one tab. For message
  // 42, a member whose mark is 50 gives true and is listed under read; one at 41 gives false and
  // is listed under unread.
  const rows = present
    .filter(({ seq }) => seq >= message.seq === (tab === 'read'))
    .map(({ username }) => ({ username, label: displayNameOf(username) }))
    .filter(({ label, username }) =>
      [label, username].some((name) => name.toLocaleLowerCase(locale).includes(sought)),
    )
    .sort((a, b) => a.label.localeCompare(b.label, locale))
  // A search without a match comes first; otherwise an empty unread tab means that everyone has
  // read it, and an empty read tab that nobody has yet.
  const nobody = sought ? '没有匹配的成员' : tab === 'unread' ? '全部已读' : '暂无已读成员'
  return (
    <Sheet title={tr('阅读情况')} close={onClose} tall>
      <div ref={top} />
      <div className={styles.tools}>
        <Segments
          label={tr('阅读情况')}
          value={tab}
          onChange={(next) => show({ tab: next })}
          options={[
            { value: 'unread', label: `${tr('未读')} ${present.length - read}` },
            { value: 'read', label: `${tr('已读')} ${read}` },
          ]}
        />
        {present.length > searchedFrom && (
          <SearchField
            {...search.inputProps}
            onChange={(text) => {
              // The field's own handler is replaced by this one, so it must be called by hand
              // before the list goes back to its first page.
              search.inputProps.onChange(text)
              show({})
            }}
            placeholder={tr('搜索成员')}
          />
        )}
      </div>
      <div>
        {rows.length === 0 && <p className={styles.none}>{tr(nobody)}</p>}
        {rows.slice(0, count).map(({ label, username }) => (
          <PersonRow
            key={username}
            face={<ImAvatar ctl={ctl} username={username} name={label} size={40} />}
            name={label}
            note={distinctionOf(username)}
          />
        ))}
        {rows.length > count && (
          <Button kind="text" wide onClick={() => show({ count: count + receiptPageSize })}>
            {tr('查看更多')}
          </Button>
        )}
      </div>
    </Sheet>
  )
}
