/*
 * Shows the search over the open chat. The field keeps what is typed, and only an applied text
 * that differs from the last one goes to the ConvSearch, whose store feeds the hits, the error and
 * the button for more. Opening a hit calls up the thread and jumps to the message.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { rememberFocus } from '#ui/layers/focusReturn.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { ConvSearch } from '../../data/search/ConvSearch.ts'
import { useIm } from '../../Im.ts'
import { useVisit } from '../ChatContext.ts'
import { useLeave } from '../page/useLeave.ts'
import { HitRow } from './HitRow.tsx'
import styles from './SearchPanel.module.css'
import { useSenderName } from './useSenderName.ts'

/** Searches everything that was said in the chat. It lies over the thread, which stays where it is. */
export function SearchPanel({ onClose }: { onClose: () => void }) {
  const tr = useTr()
  const { messaging } = useIm()
  const { conv, jumpToMessage, showThread } = useVisit()
  const panel = useRef<HTMLElement>(null)
  // The initializer runs once, so one search lives as long as the panel; built in the render
  // itself, it would lose its hits each time. It keeps the chat it was made for, so another chat
  // needs a newly mounted panel.
  const [search] = useState(() => new ConvSearch(messaging, conv))
  const [typed, setTyped] = useState('')
  // Hits and an error can stand side by side. The note that nothing was found needs a finished
  // search, no hits and no error.
  const { error, isLoaded, isLoading, more, rows: hits } = useStore(search)
  // The methods of the search are passed on bare, here and to the buttons, so they must keep their
  // own "this".
  useRetries(error !== '', search.retry)
  useVisiblePolling(search.askAgain, 60_000)
  const nameOf = useSenderName()
  useLeave(true, onClose)
  // A layout effect moves the focus before the browser paints.
  useLayoutEffect(() => {
    // This must come before the focus moves, or the field itself would be remembered as the place
    // to return to.
    const giveBack = rememberFocus(panel.current!)
    panel.current!.querySelector('input')!.focus()
    // The page from which it was opened comes back with this change.
    return () => queueMicrotask(giveBack)
  }, [])

  // The thread is called up first, so that the jump happens where the user can see it. The jump
  // isn't awaited.
  const open = (seq: number) => {
    showThread()
    void jumpToMessage(seq)
  }
  return (
    <search ref={panel} className={styles.panel}>
      <div className={styles.head}>
        <SearchField
          value={typed}
          placeholder={tr('搜这个会话的全部记录…')}
          onChange={setTyped}
          // It is told again when the field is left.
          onApply={(text) => text !== search.text && search.searchConversationHistory(text)}
        />
        <IconButton icon="close" label={tr('关闭')} onClick={onClose} />
      </div>
      {error && (
        <div role="status" className={styles.failed}>
          {tr(error)}
          <Button kind="text" busy={isLoading} onClick={search.retry}>
            {tr('重试')}
          </Button>
        </div>
      )}
      {(isLoaded || hits.length > 0) && (
        <div className={styles.hits}>
          {hits.map((hit) => (
            <HitRow key={hit.seq} hit={hit} name={nameOf(hit.sender)} onOpen={() => open(hit.seq)} />
          ))}
          {hits.length === 0 && !error && (
            <p ref={tellNews} className={styles.none}>
              {tr('没有找到相关消息')}
            </p>
          )}
          {more && (
            <Button kind="text" wide busy={isLoading} onClick={search.loadMoreSearchHits}>
              {tr('加载更多结果')}
            </Button>
          )}
        </div>
      )}
    </search>
  )
}
