import { useContext, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { PaneActiveContext, useBackHandler, useOverlayOpen } from '#ui/layers/back.ts'
import { ChatDetailPage, type DetailPageHandle, popDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import type { ImSearchView } from '../../data/search/ImSearch.ts'
import { ChatHits } from './ChatHits.tsx'
import { ContactResultRow, GroupResultRow, MessageResultRow, useResultLabel } from './hitRows.tsx'
import styles from './search.module.css'
import { useSearchSections } from './useSearchSections.ts'

/** All hits of one kind, or those in one chat. */
export type SearchPage = { kind: 'contacts' | 'groups' | 'messages' } | { kind: 'conv'; conv: string }

interface Props {
  search: ImSearchView
  page: SearchPage
  onPage: (page: SearchPage | undefined) => void
}

const titles = { contacts: '全部联系人', groups: '全部群聊', messages: '全部聊天记录' } as const

export function ImSearchAllPage({ search, page, onPage }: Props) {
  const tr = useTr()
  const wide = useWideLayout()
  const searchResultLabel = useResultLabel()
  const detail = useRef<DetailPageHandle>(null)
  const leave = () => popDetailPage(detail, () => onPage(undefined))
  useOverlayOpen(useContext(PaneActiveContext) && !wide)
  useBackHandler(() => {
    leave()
    return true
  })
  const title = page.kind === 'conv' ? searchResultLabel(page.conv) : tr(titles[page.kind])
  return (
    <ChatDetailPage ref={detail} page title={title}>
      <PageHeader title={title} onBack={leave} />
      {page.kind === 'conv' ? (
        <ChatHits key={`${page.conv} ${search.query}`} conv={page.conv} query={search.query} />
      ) : (
        <AllHits search={search} kind={page.kind} onPage={onPage} />
      )}
    </ChatDetailPage>
  )
}

interface HitsProps extends Pick<Props, 'search' | 'onPage'> {
  kind: keyof typeof titles
}

function AllHits({ search, kind, onPage }: HitsProps) {
  const tr = useTr()
  const { contacts, groups, messages } = useSearchSections(search, Number.POSITIVE_INFINITY)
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
              onMany={(conv) => onPage({ kind: 'conv', conv })}
            />
          ))}
      <div ref={end} />
      {kind === 'messages' && search.chats?.more && (
        <p className={styles.state}>{tr('只列出最近的那些会话 —— 词再具体一点会更准')}</p>
      )}
    </div>
  )
}
