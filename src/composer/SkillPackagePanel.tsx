/*
 * Shows the skill packages that fit the typed text as a list to choose from, along with notes on
 * loading, failure and emptiness. It keeps no state: the owner passes the rows and the active
 * index and is told of presses. The focus stays in the field throughout, so presses are kept from
 * taking it and the active row is spoken aloud.
 */
import { useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { SkillPackage, SkillPackageList } from '#shared/hosts/skillPackages.ts'
import { announce } from '#ui/announce.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { preventButtonFocusSteal } from './preventButtonFocusSteal.ts'
import styles from './SkillPackagePanel.module.css'

interface Props {
  /** The packages that fit what was typed. */
  rows: readonly SkillPackage[]
  /**
   * If no row has this index, as in an empty list, nothing is marked or announced.
   */
  activeIndex: number
  /** Nothing while they are being loaded. */
  state?: { list?: SkillPackageList; error?: string }
  /**
   * Decides what an empty list says: that nothing matches, or that nothing is installed.
   */
  hasQuery: boolean
  /**
   * Called for unavailable rows too; they are only marked as such.
   */
  onChoose: (chosen: SkillPackage) => void
  onClose: () => void
  onRetry: () => void
}

export function SkillPackagePanel({ rows, activeIndex, state, hasQuery, onChoose, onClose, onRetry }: Props) {
  const tr = useTr()
  const active = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // "nearest" leaves the list alone while the row is in view.
    active.current?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])
  // The focus stays in the field, where nobody would hear what Enter is about to take.
  const told = rows[activeIndex] && `${tr('技能包')} · ${rows[activeIndex].name}`
  useEffect(() => {
    // Depends on the words, not on the index: when typing puts another package at the same index,
    // it is announced too.
    if (told) announce(told)
  }, [told])
  // A failure of the whole load replaces the errors of single packages, which can appear above a
  // list that did load.
  const errors = state?.error === undefined ? (state?.list?.errors ?? []) : [state.error]
  return (
    <div className={styles.panel}>
      <div className={styles.head}>
        {tr('技能包')}
        <IconButton icon="close" label={tr('关闭')} onMouseDown={preventButtonFocusSteal} onClick={onClose} />
      </div>
      {!state && (
        <p role="status" className={styles.note}>
          <Spinner /> {tr('加载中…')}
        </p>
      )}
      {errors.length > 0 && (
        <p role="alert" className={styles.note}>
          {errors.map((error) => tr(error)).join(' · ')}
          <Button size="small" onMouseDown={preventButtonFocusSteal} onClick={onRetry}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {state?.list && rows.length === 0 && (
        <p className={styles.note}>{hasQuery ? tr('没有匹配的技能包') : tr('尚未安装技能包')}</p>
      )}
      <div role="listbox" aria-label={tr('技能包')} className={styles.list}>
        {rows.map((row, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keys go to the field, which keeps the focus
          <div
            key={row.id}
            ref={index === activeIndex ? active : undefined}
            role="option"
            tabIndex={-1}
            aria-selected={index === activeIndex}
            aria-disabled={!row.available}
            className={styles.row}
            onMouseDown={preventButtonFocusSteal}
            onClick={() => onChoose(row)}
          >
            <span className={styles.text}>
              {row.name}
              {row.description && <span className={styles.description}>{row.description}</span>}
            </span>
            <Tag>{tr(badgeOf(row))}</Tag>
          </div>
        ))}
      </div>
    </div>
  )
}

/**
 * Availability comes first, so the scope is shown only for packages that can be used.
 */
function badgeOf({ available, scope, unavailableReason }: SkillPackage) {
  if (available) return scope === 'private' ? '私有' : '共享'
  return unavailableReason === 'login' ? '需要登录' : '已停用'
}
