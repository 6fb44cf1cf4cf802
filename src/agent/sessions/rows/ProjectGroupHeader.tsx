/*
 * Draws the heading row of one project group: a button that opens or closes the group, and beside
 * it the group's menu. The caller holds the open state and hands in the count as ready text, so
 * nothing is kept here. useRowMenu supplies the menu, the long-press handlers spread onto the
 * button, and the id by which the menu button is described.
 */
import { useTr } from '#i18n/locale.ts'
import type { SessionJobState } from '#shared/tasks/teamProgress.ts'
import { thingsOf } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { MenuItem } from '#ui/kit/Menu.tsx'
import type { ProjectGroup } from './projectGroups.ts'
import styles from './rows.module.css'
import { Pinned } from './SessionCard.tsx'
import { useRowMenu } from './useRowMenu.tsx'
import { WorkMark } from './WorkMark.tsx'

interface Props {
  group: ProjectGroup
  isOpen: boolean
  /** How many sessions it has, as far as that is known. */
  count: string
  /** What goes on in it while it is closed. */
  mark?: SessionJobState
  /**
   * A function, since useRowMenu calls it while the menu is open and closed rows build no items.
   */
  actions: () => readonly MenuItem[]
  onToggle: () => void
}

export function ProjectGroupHeader({ group, isOpen, count, mark, actions, onToggle }: Props) {
  const tr = useTr()
  const { hold, menu, nameId } = useRowMenu({ label: tr('项目操作'), items: actions })
  const label = group.label || tr('未归入项目')
  // An aria-label replaces what a button contains, so the pin and the count are repeated here. A
  // cut-off count such as "1000+" keeps its plus sign in the text, while Number makes NaN of it
  // for thingsOf.
  const name = [
    label,
    ...(group.pinned ? [tr('已置顶')] : []),
    `${count} ${thingsOf(Number(count), tr('个对话'))}`,
    tr(isOpen ? '收起' : '展开'),
  ].join(' · ')
  return (
    <div className={styles.group}>
      <button
        type="button"
        className={styles.toggle}
        title={group.cwd || undefined}
        aria-label={name}
        aria-expanded={isOpen}
        onClick={onToggle}
        {...hold}
      >
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
        <span id={nameId} className={styles.label}>
          {label}
        </span>
        {group.pinned && <Pinned />}
        <span className={styles.count}>{count}</span>
        <WorkMark state={mark} />
      </button>
      {menu}
    </div>
  )
}
