/*
 * Shows a page on which several people are ticked in titled sections, then confirmed together. The
 * choice is a list of keys in the order of tapping, kept apart from the sections, so neither a
 * search nor a change of the offered people reorders it. Confirming hands the keys to the caller,
 * whose answer becomes the new choice.
 */
import { type ReactNode, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { type NameEntry, sortByNameMatch } from '#shared/names/matchRank.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useLeaveQuestion } from '#ui/layers/leaving.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { ListHead, PersonRow } from '../rows/PersonRow.tsx'
import styles from './picker.module.css'

/** Somebody to choose; found by `names`, in pinyin too, and by `literal` as it is written. */
export interface MemberPickItem extends NameEntry {
  /**
   * Identifies the person across all sections: the same key in two of them is one choice, and both
   * boxes are ticked together.
   */
  key: string
  name: string
  /** The second line. */
  sub?: string
  /** 40 wide. */
  avatar: ReactNode
}

export interface MemberPickSection {
  /**
   * Also the React key of the section, so titles must differ.
   */
  title: string
  items: readonly MemberPickItem[]
}

interface Props {
  title: string
  /**
   * The number chosen is added behind it: "Remove" becomes "Remove (3)".
   */
  confirmLabel: string
  /** The choice takes people away. */
  danger?: boolean
  sections: readonly MemberPickSection[]
  /** Stands above the search. */
  notice?: ReactNode
  onCancel: () => void
  /** Gets the keys in the order in which they were chosen; the answer names those that stay so. */
  onConfirm: (keys: readonly string[]) => Promise<readonly string[]>
}

/** People to choose several of, such as members to add to a group or to remove from it. */
export function GroupMemberPickerPage(props: Props) {
  const { confirmLabel, danger, notice, onCancel, onConfirm, sections, title } = props
  const tr = useTr()
  const search = useSearchBox()
  // May still hold keys of people no longer offered. Use `selected` for whatever is shown or sent;
  // someone who reappears in `sections` is chosen again.
  const [chosen, setChosen] = useState<readonly string[]>([])
  const [busy, setBusy] = useState(false)
  // State is seen with the next render, a ref at once. Without it, a second click before that
  // render would confirm twice.
  const isConfirming = useRef(false)
  useLeaveQuestion(busy, () => false)

  const items = new Map(sections.flatMap((section) => section.items.map((item) => [item.key, item] as const)))
  // Somebody may have gone since, from the group for instance.
  const selected = chosen.filter((key) => items.has(key))
  // Taking somebody out and choosing them again puts them last: with a and b chosen, tapping a
  // twice gives b, a. While a confirmation runs, taps are ignored, since its answer will replace
  // the choice.
  const toggle = (key: string) => {
    if (busy) return
    setChosen(chosen.includes(key) ? chosen.filter((other) => other !== key) : [...chosen, key])
  }
  const confirm = async () => {
    if (selected.length === 0 || isConfirming.current) return
    isConfirming.current = true
    setBusy(true)
    try {
      // The answer is set as it is: an empty list clears the choice, and keys that are returned
      // stay ticked, for instance those that could not be handled. When the promise rejects,
      // nothing is set.
      setChosen(await onConfirm(selected))
    } catch {
      // Whoever confirms tells of it; the choice stands for another try.
    } finally {
      isConfirming.current = false
      setBusy(false)
    }
  }
  // The search narrows the lists alone. People already chosen stay in the strip above and are
  // confirmed even when they do not match.
  const found = sections
    .map((section) => ({ ...section, items: sortByNameMatch(section.items, search.applied) }))
    .filter((section) => section.items.length > 0)
  const { count, end } = useGrowingCount(search.applied)

  return (
    <div className={styles.page}>
      <PageHeader
        title={title}
        onBack={onCancel}
        actions={
          <Button
            size="pill"
            kind={danger ? 'danger' : 'primary'}
            disabled={selected.length === 0 || busy}
            onClick={confirm}
          >
            {busy ? tr('处理中…') : `${confirmLabel}${selected.length > 0 ? ` (${selected.length})` : ''}`}
          </Button>
        }
      />
      {notice}
      <div className={styles.search}>
        <SearchField {...search.inputProps} placeholder={tr('搜索:姓名 / 拼音 / 备注 / 部门 / 岗位')} />
      </div>
      {selected.length > 0 && (
        <div className={styles.chosen}>
          {selected.map((key) => {
            // `selected` holds only keys found in `items`; the check below satisfies the type of
            // `get`.
            const item = items.get(key)
            return (
              item && (
                <button
                  key={key}
                  type="button"
                  className={styles.pick}
                  aria-label={`${tr('取消选择')} ${item.name}`}
                  onClick={() => toggle(key)}
                >
                  {item.avatar}
                  <span className={styles.cross} aria-hidden="true">
                    ✕
                  </span>
                </button>
              )
            )
          })}
        </div>
      )}
      {firstRows(found, count).map(({ items, title, total }) => (
        <section key={title}>
          <ListHead title={`${title} · ${total}`} />
          {items.map(({ avatar, key, name, sub }) => (
            <PersonRow
              key={key}
              face={avatar}
              name={name}
              note={sub}
              control={
                <Checkbox
                  round
                  label={name}
                  about={sub}
                  checked={selected.includes(key)}
                  disabled={busy}
                  onChange={() => toggle(key)}
                />
              }
            />
          ))}
        </section>
      ))}
      <div ref={end} />
      {found.length === 0 && (
        <p ref={tellNews} className={styles.state}>
          {tr(search.searching ? '没有匹配的人' : '没有可选的人')}
        </p>
      )}
    </div>
  )
}

/** The sections up to so many rows in all. */
function firstRows(sections: readonly MemberPickSection[], count: number) {
  // Rows still to hand out. With a count of 50 and sections of 30, 40 and 10 people, the first
  // shows 30, the second 20 and the third is left out. `total` stays 40 for the second, so its
  // heading gives the full number.
  let left = count
  return sections.flatMap(({ items, title }) => {
    const shown = items.slice(0, left)
    left -= shown.length
    return shown.length > 0 ? [{ title, total: items.length, items: shown }] : []
  })
}
