/*
 * Draws the inbox: the held requests that match the chosen filter, then notices on hosts that
 * can't be read and a foot line with the connection summary. A snapshot of the store feeds the
 * list, the counts and the clear buttons, while the foot picks the refreshing flag from the same
 * store by itself. Taps go back to the store, which opens, clears, filters or refreshes, and the
 * next snapshot redraws the rows. Texts are Chinese keys that pass through tr, and placeholders
 * are filled after that.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { AttentionItem } from '#shared/hosts/attentionItems.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Status } from '#ui/kit/Dot.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { Folded } from '../answer/Folded.tsx'
import type { AttentionInboxStore, Filter } from './AttentionInboxStore.ts'
import { attentionItemKey, type HeldItem } from './HeldItems.ts'
import type { HostState } from './HostLists.ts'
import styles from './Inbox.module.css'
import { attentionItemTitle, attentionSessionLabel, cloudProblem, itemSource } from './itemTexts.ts'

/**
 * An online host that hasn't answered yet counts as readable too, so whoever wants to say that
 * nothing is there has to look at isRead as well.
 */
const isReadable = ({ online, error }: HostState) => online && !error

export function InboxList({ store }: { store: AttentionInboxStore }) {
  const tr = useTr()
  const { hosts, entries, filter, isClearing, outcome } = useStore(store)
  // The counts below run over all entries, not over these, so both segments keep their numbers
  // whichever one is chosen.
  const shown = entries.filter(({ item }) => item.state === filter)
  const counts = { pending: 0, interrupted: 0 }
  // Relies on entries holding only pending and interrupted requests: the cast hides any other
  // state from the type check, and such a request would be counted in neither segment.
  for (const { item } of entries) counts[item.state as Filter]++
  // Translates before filling, as the placeholder has to be found in the translated text: with
  // three pending requests '待处理 {count}' becomes '待处理 3'.
  const labelled = (text: string, value: Filter) => ({
    value,
    label: fillPlaceholders(tr(text), { count: counts[value] }),
  })
  // A host that is gone from the list counts as offline. An online host whose list failed to load
  // still counts as online, so its notices can be cleared.
  const isOnline = (host: string) => hosts.some(({ id, online }) => id === host && online)
  // Computers are named here even when they hold no request, since an unread one may have some
  // that the list lacks.
  const unavailable = hosts.filter((host) => !host.isCloud && !isReadable(host))
  // A cloud is mentioned only while a request of its own is shown. This goes by the filtered rows,
  // so switching the filter can bring the notice or take it away.
  const cloudsAway = hosts.filter(
    (host) => host.isCloud && !isReadable(host) && shown.some((entry) => entry.host === host.id),
  )
  // The joined keys change when a row comes, goes or moves, but not when a request only gets new
  // content.
  const list = useUnhurriedTaps(shown.map(attentionItemKey).join())
  return (
    <>
      {(counts.interrupted > 0 || filter === 'interrupted') && (
        <Segments
          label={tr('待处理任务')}
          value={filter}
          onChange={store.setFilter}
          options={[labelled('待处理 {count}', 'pending'), labelled('已中断 {count}', 'interrupted')]}
        />
      )}
      {outcome && (
        <div className={styles.outcome}>
          <Notice tone={outcome.hasFailed ? 'danger' : 'info'}>{outcome.text}</Notice>
        </div>
      )}
      {filter === 'interrupted' && shown.length > 0 && (
        <div className={styles.clearing}>
          <span>{tr('只清除通知，保留会话；离线电脑的通知会保留。')}</span>
          <Button
            size="small"
            disabled={isClearing || !shown.some(({ host }) => isOnline(host))}
            onClick={() => void store.clear(shown)}
          >
            {tr(isClearing ? '清除中…' : '清除已中断')}
          </Button>
        </div>
      )}
      {shown.length > 0 ? (
        <ul ref={list} className={styles.list}>
          {shown.map((entry) => (
            <Entry
              key={attentionItemKey(entry)}
              entry={entry}
              hosts={hosts}
              onOpen={() => store.openRequest(entry.host, entry.item.id)}
              onClear={entry.item.state === 'interrupted' ? () => void store.clear([entry]) : undefined}
              canClear={!isClearing && isOnline(entry.host)}
            />
          ))}
        </ul>
      ) : (
        <Nothing hosts={hosts} filter={filter} />
      )}
      {cloudsAway.map((host) => (
        <Notice key={host.id} tone="warning">
          <span>
            {cloudProblem(host, tr)}
            <small className={styles.reason}>{tr(host.error ?? host.problem ?? '')}</small>
          </span>
        </Notice>
      ))}
      {unavailable.length > 0 && <Unavailable hosts={unavailable} />}
      <Foot store={store} hosts={hosts} />
    </>
  )
}

/** A row may move away from under a finger when another one comes: then the list takes no tap for a moment. */
function useUnhurriedTaps(order: string) {
  const list = useRef<HTMLUListElement>(null)
  // Keeps the order of the first render for good, so that opening the inbox doesn't hold back the
  // first tap.
  const [first] = useState(order)
  // A layout effect runs before the browser paints, so the taps are held back by the time the
  // moved rows can be seen. What ignoreEarlyTaps returns serves as the cleanup when the order
  // changes again or the list goes away.
  useLayoutEffect(() => (order === first ? undefined : ignoreEarlyTaps(list.current)), [order, first])
  return list
}

/**
 * The state is asked first: an interrupted permission request gets the pause icon, not the check.
 */
const entryIcon = ({ state, kind }: AttentionItem) =>
  state === 'interrupted' ? 'pause' : kind === 'permission' ? 'check' : 'quote'

interface EntryProps {
  entry: HeldItem
  hosts: readonly HostState[]
  onOpen: () => void
  /**
   * Left out for pending requests, and then the row has no clear button at all.
   */
  onClear?: () => void
  /**
   * Only greys the button out, while a clearing runs or the host is offline; opening the request
   * stays possible.
   */
  canClear: boolean
}

function Entry({ entry: { host, item }, hosts, onOpen, onClear, canClear }: EntryProps) {
  const tr = useTr()
  const today = useToday()
  // Also goes into the label of the clear button, so that a screen reader can tell the otherwise
  // equal buttons of several rows apart.
  const name = attentionSessionLabel(item, tr)
  return (
    <li className={styles.entry} data-interrupted={item.state === 'interrupted' || undefined}>
      <button type="button" className={styles.open} onClick={onOpen}>
        <span className={styles.tile}>
          <Icon name={entryIcon(item)} size={20} />
        </span>
        <span className={styles.lines}>
          <span className={styles.first}>
            {attentionItemTitle(item, tr)}
            <time dateTime={new Date(item.at).toISOString()}>{formatChatTime(item.at, false, today)}</time>
          </span>
          <span className={styles.name}>{name}</span>
          <span className={styles.source}>{itemSource(host, item, hosts, tr)}</span>
        </span>
      </button>
      {onClear && (
        <Button
          size="small"
          disabled={!canClear}
          aria-label={fillPlaceholders(tr('清除通知：{name}'), { name })}
          onClick={onClear}
        >
          {tr('清除通知')}
        </Button>
      )}
    </li>
  )
}

function Nothing({ hosts, filter }: { hosts: readonly HostState[]; filter: Filter }) {
  const tr = useTr()
  const readable = hosts.filter(isReadable)
  // One readable host that hasn't answered is enough to keep the skeleton, as its list may still
  // bring requests. Offline and failing hosts don't hold it up.
  if (readable.some(({ isRead }) => !isRead)) {
    return (
      <div role="status" aria-label={tr('正在检查待处理请求…')}>
        <ConversationSkeleton />
      </div>
    )
  }
  // The first case that fits wins. With two hosts of which one is readable, the pending filter
  // says only that the readable devices have nothing; the plain "none" needs every host readable.
  // No hosts at all falls under the first case.
  const text =
    readable.length === 0
      ? '暂时无法确认待处理请求'
      : filter === 'interrupted'
        ? '没有已中断的请求'
        : readable.length < hosts.length
          ? '可读取的设备暂无待处理请求'
          : '暂时没有待处理请求'
  return <EmptyState scene="message" text={tr(text)} />
}

/**
 * Gets only unreadable computers, so an online one here is one whose list failed, and its error
 * follows as a second line. Offline ones carry no error, because HostLists leaves it out for them.
 */
function Unavailable({ hosts }: { hosts: readonly HostState[] }) {
  const tr = useTr()
  return (
    <Folded ruled label={fillPlaceholders(tr('{count} 台电脑暂不可用'), { count: hosts.length })}>
      <ul>
        {hosts.map(({ id, name, online, error }) => (
          <li key={id} className={styles.away}>
            {name || tr('原电脑')}
            <small className={styles.reason}>
              {tr(online ? '暂时无法读取，可能离线或版本较旧。' : '电脑已离线，重新连接后会补回最新状态。')}
            </small>
            {error && <small className={styles.reason}>{tr(error)}</small>}
          </li>
        ))}
      </ul>
    </Folded>
  )
}

function Foot({ store, hosts }: { store: AttentionInboxStore; hosts: readonly HostState[] }) {
  const tr = useTr()
  const isRefreshing = useStore(store, ({ isRefreshing }) => isRefreshing)
  const computers = hosts.filter(({ isCloud }) => !isCloud)
  // Stands beside computers that can't be read: with two computers and one of them offline the
  // text says 1, and with both offline it says 0 instead of vanishing.
  const count = computers.filter(isReadable).length
  // A part whose condition fails is false and is filtered out before joining, so no stray
  // separator remains.
  const parts = [
    computers.length > 0 && fillPlaceholders(tr('{count} 台电脑已连接'), { count }),
    hosts.length === 0 && tr('暂无支持待处理的电脑'),
    hosts.some((host) => host.isCloud && isReadable(host)) && tr('云 Nimbra 已连接'),
  ]
  return (
    <div className={styles.foot}>
      <Status on={hosts.some(isReadable)}>{parts.filter((part) => part !== false).join(' · ')}</Status>
      <IconButton
        icon="refresh"
        label={tr('刷新列表')}
        disabled={isRefreshing}
        onClick={() => void store.refresh()}
      />
    </div>
  )
}
