/*
 * Runs a search within one conversation and lists its hits as rows that open the chat at the
 * message found. A ConvSearch made by the component holds the hits, the error and the loading
 * state; the effect starts it for each query, and retries, polling and the load-more button all
 * act on that same object. HitRow turns one hit into marked text, sender and time.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, usePersonMarks } from '#people/contacts/useContacts.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { messagePreviewText } from '#shared/im/previews.ts'
import { matchRangesForQuery } from '#shared/names/query.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { ConvSearch, type ConvSearchHit } from '../../data/search/ConvSearch.ts'
import { useIm } from '../../Im.ts'
import { Highlighted } from './Highlighted.tsx'
import { useOpenAt } from './hitRows.tsx'
import styles from './search.module.css'

/**
 * Passed to messagePreviewText as the limit for the text of a row.
 */
const longestPreview = 120

/** The messages of one chat that answer the search. */
export function ChatHits({ conv, query }: { conv: string; query: string }) {
  const tr = useTr()
  const { messaging } = useIm()
  // The function form builds the search once instead of at every render. Its identity must stay
  // the same, or the effect below would start over each time.
  const [found] = useState(() => new ConvSearch(messaging, conv))
  // What start returns goes to React as the cleanup, which runs before the next query starts and
  // on unmount.
  useEffect(() => found.start(query), [found, query])
  // Loading is announced for the first answer or while more hits are to be had. Asking again for a
  // complete list stays quiet, with the old hits in place.
  const { error, isLoaded, isLoading, more, rows: hits } = useStore(found)
  // An empty error means that there is none, and then no retry is wanted. The method is passed
  // without its object, as are askAgain and loadMoreSearchHits, so none of them may depend on
  // this.
  useRetries(error !== '', found.retry)
  useVisiblePolling(found.askAgain, 60_000)
  return (
    <div className={styles.hits}>
      {hits.map((hit) => (
        <HitRow key={hit.seq} conv={conv} hit={hit} query={query} />
      ))}
      {isLoading && (!isLoaded || more) && <p className={styles.state}>{tr('正在搜聊天记录…')}</p>}
      {!isLoading && error && (
        <p className={styles.state}>
          {tr(error)}{' '}
          <Button kind="text" size="small" onClick={found.retry}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {isLoaded && !error && hits.length === 0 && (
        <p ref={tellNews} className={styles.state}>
          {tr('没有找到相关消息')}
        </p>
      )}
      {more && (
        <div className={styles.more}>
          <Button disabled={isLoading} onClick={found.loadMoreSearchHits}>
            {tr(isLoading ? '加载中…' : '加载更多')}
          </Button>
        </div>
      )}
    </div>
  )
}

function HitRow({ conv, hit, query }: { conv: string; hit: ConvSearchHit; query: string }) {
  const tr = useTr()
  const today = useToday()
  const { ctl } = useIm()
  const openAt = useOpenAt()
  const { displayNameOf } = useContactNameResolver(ctl)
  const markOf = usePersonMarks(ctl)
  const { agent, at, body, bot, sender, senderBot, seq } = hit
  // The tag is for senders who turn out to be bots by their mark. The mark isn't looked up when
  // the hit already has agent or bot set.
  const isBot = !agent && !bot && markOf(sender, { flag: senderBot }) === 'bot'
  // The ranges must be worked out on this shortened text and not on the body, because they are
  // positions in the string that Highlighted cuts up.
  const text = messagePreviewText(body, agent, tr, longestPreview)
  return (
    <PersonRow
      face={null}
      name={
        <span className={styles.words}>
          <Highlighted text={text} ranges={matchRangesForQuery(text, query)} />
        </span>
      }
      note={
        <>
          {agent ? sender : displayNameOf(sender)} {isBot && <Tag>{tr('机器人')}</Tag>} ·{' '}
          {formatChatTime(at, false, today)}
        </>
      }
      onClick={() => openAt(conv, seq)}
    />
  )
}
