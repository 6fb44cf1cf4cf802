/*
 * Shows the group's members as a short preview that can be searched and unfolded into the whole
 * list. The rows shown come from `rows` in two steps: the applied search filters them, then either
 * the preview count or the current page cuts them off. Searching counts as showing all, so the
 * button folds the list even if it was never unfolded. Unfolding, folding and a new search text
 * each start again at the first page.
 */
import { type ReactNode, type UIEvent, useId, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import styles from './MentionRoster.module.css'

const rosterPreviewCount = 5
const rosterPageSize = 50
const nearEndPx = 96

interface Props<Member> {
  rows: readonly Member[]
  rowKey: (row: Member) => string
  searchText: (row: Member) => string
  renderRow: (row: Member) => ReactNode
  title?: string
}

/** The members of a group, the first few or all, with what each may do. */
export function MentionRoster<Member>({ renderRow, rowKey, rows, searchText, title }: Props<Member>) {
  const tr = useTr()
  const id = useId()
  const search = useSearchBox()
  const [isExpanded, setIsExpanded] = useState(false)
  const [page, setPage] = useState(rosterPageSize)
  const searched = search.applied.toLowerCase()
  const found = searched ? rows.filter((row) => searchText(row).toLowerCase().includes(searched)) : rows
  const showsAll = isExpanded || searched !== ''
  // With five rows or fewer the preview is already everything, so neither search field nor button
  // appears.
  const isLong = rows.length > rosterPreviewCount
  const toggle = () => {
    // Folding has to clear the search as well, or `showsAll` would stay true.
    setIsExpanded(!showsAll)
    if (showsAll) search.clear()
    setPage(rosterPageSize)
  }
  const scrolled = ({ currentTarget: { clientHeight, scrollHeight, scrollTop } }: UIEvent) => {
    const isNearEnd = scrollHeight - scrollTop - clientHeight < nearEndPx
    // Of 120 members, 50 are drawn at first, then 100, then 120, each time less than 96 pixels are
    // left below.
    if (showsAll && isNearEnd && page < found.length) setPage(Math.min(page + rosterPageSize, found.length))
  }
  // False when there are rows to show; otherwise the text tells an empty group from a search
  // without a match.
  const none = rows.length === 0 ? '群里还没有别人' : found.length === 0 && '没找到这个人'
  return (
    <Section title={title ?? tr('谁可以 @ 她')} note={counted(rows.length, tr('人'))}>
      {isLong && (
        <div className={styles.search}>
          <SearchField
            {...search.inputProps}
            placeholder={tr('搜索群成员…')}
            onChange={(text) => {
              search.inputProps.onChange(text)
              setPage(rosterPageSize)
            }}
          />
        </div>
      )}
      {none && <p className={styles.none}>{tr(none)}</p>}
      <div id={id} className={styles.list} data-all={showsAll || undefined} onScroll={scrolled}>
        {!none && (
          <Card>
            {found.slice(0, showsAll ? page : rosterPreviewCount).map((row) => (
              <div key={rowKey(row)}>{renderRow(row)}</div>
            ))}
          </Card>
        )}
      </div>
      {isLong && (
        <Button kind="text" aria-expanded={showsAll} aria-controls={id} onClick={toggle}>
          {showsAll ? tr('收起') : fillPlaceholders(tr('查看全部 {n} 人'), { n: rows.length })}
        </Button>
      )}
    </Section>
  )
}
