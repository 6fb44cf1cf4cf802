/*
 * Shows the search field above either the chat list or the search results, both in the same
 * scroller. The field follows the newest state of the search, while the part below follows a
 * deferred copy, so typing stays quick when results are slow to draw.
 */
import { useContext, useDeferredValue, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useMiniAppPullDown } from '#ui/floor/useMiniAppPullDown.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { PaneActiveContext, useBackHandlerWhen, useSubscreenOpen } from '#ui/layers/back.ts'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { HomePane } from '../HomePane.tsx'
import { SearchResults } from '../search/SearchResults.tsx'
import { ChatList } from './ChatList.tsx'

/** The conversations, and in their place what a search finds. */
export function ChatsPane() {
  const tr = useTr()
  const { messaging } = useIm()
  const { runImSearch, write } = messaging.search
  const newest = useStore(messaging.search)
  // What is typed shows first, what it finds a moment later.
  const search = useDeferredValue(newest)
  const scroller = useRef<HTMLDivElement>(null)
  const isInSight = useContext(PaneActiveContext)
  const { text } = newest
  const { query } = search
  // No key while results are shown, so their scroll position isn't kept as the list's. The account
  // is part of the key, which gives each account its own place.
  const listKey = query ? undefined : `tovra.im.chatsScroll.${messaging.signIn.me}`
  const memory = useScrollMemory(scroller, isInSight, listKey)
  useMiniAppPullDown(scroller)
  useSubscreenOpen(isInSight && text !== '')
  // Going back with text in the field first empties the search and takes the focus away, instead
  // of leaving the pane.
  useBackHandlerWhen(text !== '', () => {
    runImSearch('')
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    return true
  })
  return (
    <HomePane scroller={scroller} onScroll={memory.onScroll}>
      <SearchField
        value={text}
        onChange={write}
        onApply={runImSearch}
        placeholder={tr('搜索联系人、群聊、聊天记录')}
        clearLabel={tr('清空搜索')}
      />
      {query ? <SearchResults search={search} /> : <ChatList scroller={scroller} />}
    </HomePane>
  )
}
