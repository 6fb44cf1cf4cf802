/*
 * Shows the full list behind one section of the search results, or the hits within one chat. The
 * page's kind decides: conv goes to ChatHits, which searches by itself, and the rest to AllHits,
 * which draws what the shared search store already holds. A message row with several hits can lead
 * from the second to the first by opening a conv page.
 */
import { useTr } from '#i18n/locale.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import type { ImSearchView } from '../../data/search/ImSearch.ts'
import { useIm } from '../../Im.ts'
import type { SearchPage } from '../../places/Places.ts'
import { ChatHits } from './ChatHits.tsx'
import { ContactResultRow, GroupResultRow, MessageResultRow, useResultLabel } from './hitRows.tsx'
import styles from './search.module.css'
import { useSearchSections } from './useSearchSections.ts'

interface Props {
  page: SearchPage
  onBack: () => void
}

/**
 * Its keys also define which kinds AllHits takes, through HitsProps. The kind conv is absent on
 * purpose of the types: its title is the chat's own label.
 */
const titles = { contacts: '全部联系人', groups: '全部群聊', messages: '全部聊天记录' } as const

/** All that a search has found of one kind, or in one chat. */
export function ImSearchAllPage({ page, onBack }: Props) {
  const tr = useTr()
  const search = useStore(useIm().messaging.search)
  const searchResultLabel = useResultLabel()
  // The check for conv comes first because it narrows the kind to one that titles has.
  const title = page.kind === 'conv' ? searchResultLabel(page.conv) : tr(titles[page.kind])
  return (
    <ChatDetailPage page title={title}>
      <PageHeader title={title} onBack={onBack} />
      {page.kind === 'conv' ? (
        <ChatHits conv={page.conv} query={search.query} />
      ) : (
        <AllHits search={search} kind={page.kind} />
      )}
    </ChatDetailPage>
  )
}

interface HitsProps {
  search: ImSearchView
  kind: keyof typeof titles
}

function AllHits({ search, kind }: HitsProps) {
  const tr = useTr()
  const { hits } = useIm().places
  // Infinity lifts the limit that SearchResults leaves at its default. The full lists are then cut
  // by count as they are drawn, so a long result doesn't put all its rows on the page at once. A
  // section without hits may be undefined, hence the optional access.
  const { contacts, groups, messages } = useSearchSections(search, Number.POSITIVE_INFINITY)
  // Given the kind, as the list that the count belongs to. The element at the end of the rows
  // carries its ref.
  const { count, end } = useGrowingCount(kind)
  return (
    <div className={styles.hits}>
      {kind === 'contacts' &&
        contacts?.items.slice(0, count).map((hit) => <ContactResultRow key={hit.row.account} {...hit} />)}
      {kind === 'groups' &&
        groups?.items.slice(0, count).map((hit) => <GroupResultRow key={hit.row.id} {...hit} />)}
      {kind === 'messages' &&
        messages?.items
          .slice(0, count)
          .map(({ ranges, row }) => (
            <MessageResultRow
              key={row.conv}
              hit={row}
              ranges={ranges}
              onMany={(conv) => hits.open({ kind: 'conv', conv })}
            />
          ))}
      <div ref={end} />
      {kind === 'messages' && search.chats?.more && (
        <p className={styles.state}>{tr('只列出最近的那些会话 —— 词再具体一点会更准')}</p>
      )}
    </div>
  )
}
