/*
 * Puts the answers from several sources under one another: assistants and AI colleagues from
 * useAiHits, then contacts, groups and messages from useSearchSections. The latter are previews,
 * and HitSection offers the way to the full list by opening a page in places.hits. Chat messages
 * arrive separately, so the other sections can show while those are still being searched for or
 * have failed. The line for no results waits until that search has succeeded.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ListHead } from '#people/rows/PersonRow.tsx'
import { searchSectionPreviewCount } from '#shared/names/searchContacts.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import type { ImSearchView } from '../../data/search/ImSearch.ts'
import { useIm } from '../../Im.ts'
import { AssistantRow, ColleagueRow } from '../aiRows.tsx'
import { useMissingPeople } from '../contacts/ContactsList.tsx'
import { ContactResultRow, GroupResultRow, MessageResultRow } from './hitRows.tsx'
import styles from './search.module.css'
import { useAiHits } from './useAiHits.ts'
import { useSearchSections } from './useSearchSections.ts'

/** Everything that answers the search, the best of each kind. */
export function SearchResults({ search }: { search: ImSearchView }) {
  const tr = useTr()
  const { messaging, places } = useIm()
  const { open } = places.hits
  // Renamed because groups below means the section to draw. This one is consulted only for whether
  // more groups exist than were returned.
  const { chats, groups: members, query, text } = search
  const { contacts, groups, messages } = useSearchSections(search)
  const { colleagues, hosts } = useAiHits(query)
  // If set, this text takes the place of the line that nothing was found, and the tip to try
  // another word is dropped.
  const missing = useMissingPeople()
  // Without chats the search is still running, and the comparison gives false, so only a reported
  // failure is retried.
  useRetries(chats?.hasFailed === true, messaging.search.askAgain)
  // What wasn't there may have come.
  useVisiblePolling(messaging.search.askAgain, 60_000)
  // Says only that there is nothing to draw now. While chats is undefined or has failed, messages
  // may still turn up, which is why the line for no results checks both as well.
  const isEmpty = !contacts && !groups && !messages && colleagues.length + hosts.length === 0
  return (
    <>
      {hosts.length > 0 && (
        <section>
          <ListHead title={tr('我的助理')} />
          {hosts.map((host) => (
            <AssistantRow key={host.device} host={host} query={query} />
          ))}
        </section>
      )}
      {colleagues.length > 0 && (
        <section>
          <ListHead title={tr('我的 AI 同事')} />
          {colleagues.map((colleague) => (
            <ColleagueRow key={colleague.id} colleague={colleague} query={query} />
          ))}
        </section>
      )}
      {contacts && (
        <HitSection title="联系人" total={contacts.total} onAll={() => open({ kind: 'contacts' })}>
          {contacts.items.map((hit) => (
            <ContactResultRow key={hit.row.account} {...hit} />
          ))}
        </HitSection>
      )}
      {groups && (
        <HitSection
          title="群聊"
          total={groups.total}
          more={members?.more}
          onAll={() => open({ kind: 'groups' })}
        >
          {groups.items.map((hit) => (
            <GroupResultRow key={hit.row.id} {...hit} />
          ))}
          {members?.more && groups.total <= searchSectionPreviewCount && (
            <p className={styles.state}>{tr('还有更多群聊没显示出来')}</p>
          )}
        </HitSection>
      )}
      {messages && (
        <HitSection
          title="聊天记录"
          total={messages.total}
          more={chats?.more}
          onAll={() => open({ kind: 'messages' })}
        >
          {messages.items.map(({ ranges, row }) => (
            <MessageResultRow
              key={row.conv}
              hit={row}
              ranges={ranges}
              onMany={(conv) => open({ kind: 'conv', conv })}
            />
          ))}
        </HitSection>
      )}
      {!chats && <p className={styles.state}>{tr('正在搜聊天记录…')}</p>}
      {chats?.hasFailed && (
        <p className={styles.state}>
          {tr('聊天记录暂时搜不到')}{' '}
          <Button kind="text" size="small" onClick={messaging.search.askAgain}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {isEmpty && chats && !chats.hasFailed && (
        <p ref={tellNews} className={styles.state}>
          <b>{missing || fillPlaceholders(tr('没有找到「{q}」'), { q: text.trim() })}</b>
          {!missing && tr('换个词试试，或者去通讯录找')}
        </p>
      )}
    </>
  )
}

interface SectionProps {
  /**
   * A key for tr: HitSection translates it, so callers pass it untranslated, unlike the title of
   * ListHead.
   */
  title: string
  /**
   * The number of hits found, not of the rows passed as children, which may be fewer.
   */
  total: number
  /** The relay has yet others. */
  more?: boolean | undefined
  onAll: () => void
  children: ReactNode
}

/**
 * The button appears only if total exceeds the preview size, since otherwise the rows are already
 * all there. A total of 12 with more set reads (12+), without it (12), given a preview size below
 * 12. With a small total, more has no effect here, so SearchResults adds a line of its own under
 * the groups for that case.
 */
function HitSection({ title, total, more, onAll, children }: SectionProps) {
  const tr = useTr()
  return (
    <section>
      <div className={styles.head}>
        <ListHead title={tr(title)} />
        {total > searchSectionPreviewCount && (
          <button type="button" className={styles.all} onClick={onAll}>
            {`${tr('查看全部')} (${total}${more ? '+' : ''})`}
            <Icon name="chevronRight" size={16} />
          </button>
        )}
      </div>
      {children}
    </section>
  )
}
