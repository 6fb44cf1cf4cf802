/*
 * Lists the groups that the user shares with somebody, first as a short section and, when they are
 * too many, in a sheet with a search. Both draw their rows with CommonGroupRows, which the profile
 * of a bot uses as well. The caller decides what opening a group means.
 */
import { useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { tellNews } from '#ui/tellNews.ts'
import styles from './people.module.css'
import type { CommonGroup } from './profile.ts'

/**
 * Ten groups are all shown with no further row. With eleven, ten are shown and 查看全部（11） opens the
 * sheet with all of them.
 */
const commonGroupsPreviewCount = 10

interface Props {
  groups: readonly CommonGroup[]
  onOpenGroup: (conv: string) => void
}

/**
 * Draws bare rows and nothing for an empty list, so each caller words its own message for that
 * case. A group without a title is called 群聊.
 */
export function CommonGroupRows({ groups, onOpenGroup }: Props) {
  const tr = useTr()
  return groups.map(({ id, memberCount, title }) => (
    <Row
      key={id}
      icon="users"
      title={title || tr('群聊')}
      value={counted(memberCount, tr('人'))}
      onClick={() => onOpenGroup(id)}
    />
  ))
}

/** The groups in which the user meets somebody. */
export function GroupsInCommon({ groups, onOpenGroup }: Props) {
  const tr = useTr()
  // Belongs to this section, so the sheet goes when the section does.
  const showingAll = useOver()
  return (
    <Section title={tr('共同的群')} note={`${groups.length} ${tr('个')}`}>
      <Card>
        {groups.length === 0 && <Row title={tr('还没有共同的群')} />}
        <CommonGroupRows groups={groups.slice(0, commonGroupsPreviewCount)} onOpenGroup={onOpenGroup} />
        {groups.length > commonGroupsPreviewCount && (
          <Row title={`${tr('查看全部')}（${groups.length}）`} onClick={() => showingAll.open(true)} />
        )}
      </Card>
      <Opened over={showingAll}>
        {(_, close) => <GroupsInCommonSheet groups={groups} onOpenGroup={onOpenGroup} onClose={close} />}
      </Opened>
    </Section>
  )
}

function GroupsInCommonSheet({ groups, onClose, onOpenGroup }: Props & { onClose: Close }) {
  const tr = useTr()
  const locale = useLocale()
  // Marks the list so that the element around it, which belongs to Sheet, can be found for
  // scrolling.
  const list = useRef<HTMLDivElement>(null)
  const search = useSearchBox()
  const sought = search.applied.toLocaleLowerCase(locale)
  // Groups without a title are sought by the name they are shown with, so typing 群聊 finds them.
  // With nothing typed every group stays, because each text includes the empty one.
  const found = groups.filter(({ title }) => (title || tr('群聊')).toLocaleLowerCase(locale).includes(sought))
  // Replaces the onChange that inputProps bring, so it has to call that one first or the box would
  // stop working. Going back to the top keeps a shorter result from being met halfway down.
  const type = (text: string) => {
    search.inputProps.onChange(text)
    list.current?.parentElement?.scrollTo({ top: 0 })
  }
  return (
    <Sheet title={`${tr('共同的群')}（${groups.length}）`} close={onClose} tall>
      <div className={styles.search}>
        <SearchField {...search.inputProps} onChange={type} placeholder={tr('搜索共同群聊')} />
      </div>
      <div ref={list}>
        {found.length === 0 && (
          <p ref={tellNews} className={styles.none}>
            {tr('没有匹配的群聊')}
          </p>
        )}
        <CommonGroupRows
          groups={found}
          onOpenGroup={(conv) => {
            // The sheet closes before the chat opens, so that it isn't left lying over the new
            // page.
            onClose()
            onOpenGroup(conv)
          }}
        />
      </div>
    </Sheet>
  )
}
