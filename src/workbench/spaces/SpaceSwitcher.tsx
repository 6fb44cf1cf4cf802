/*
 * Shows the open space as a button and opens SpaceSheet over the page when it is pressed. The
 * name, the mark and the count follow the Spaces store, so a choice made in the sheet shows here
 * at once. The same `current` is passed on to the sheet, which marks its row by it.
 */
import { type ReactNode, useContext, useId } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { PageTitleContext } from '#ui/panes/PageTitleContext.ts'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { SpaceMark } from './SpaceMark.tsx'
import { SpaceSheet } from './SpaceSheet.tsx'
import styles from './SpaceSwitcher.module.css'
import { spacesOf } from './Spaces.ts'
import { hubSpaceName } from './spaceIcons.ts'

interface Props {
  workbench: Workbench
  /** Whose spaces these are. */
  group?: ReactNode
}

/** Names the open space in the header, and leads to the others. */
export function SpaceSwitcher({ workbench, group }: Props) {
  const tr = useWorkbenchTr()
  const titleId = useContext(PageTitleContext)
  const groupId = useId()
  const switching = useOver()
  // The layer holds a value only while the sheet is open.
  const isSwitching = useStore(switching, ({ now }) => now !== undefined)
  const { activeId, spaces } = useStore(spacesOf(workbench))
  // Falls back to the first space if the open one isn't in the list, and is undefined until a list
  // has come. The button then bears the default name and the first icon.
  const current = spaces.find(({ id }) => id === activeId) ?? spaces[0]
  const name = hubSpaceName(current ?? { name: '' }, tr)
  // Work in the open space doesn't count here: with 2 runs in it and none in the others, the sign
  // stays away.
  const isWorkElsewhere = spaces.some((space) => space !== current && space.runningCount > 0)
  return (
    <>
      <button
        type="button"
        className={styles.trigger}
        aria-label={`${tr('切换工作台')}：${name}`}
        aria-describedby={group ? groupId : undefined}
        aria-haspopup="listbox"
        aria-expanded={isSwitching}
        onClick={() => switching.open(true)}
      >
        <SpaceMark icon={current?.icon ?? ''} size={28} />
        <span className={styles.words}>
          <span id={titleId} className={styles.name}>
            {name}
          </span>
          {group && (
            <span id={groupId} className={styles.group}>
              {group}
            </span>
          )}
        </span>
        {spaces.length > 1 && <span className={styles.count}>{spaces.length}</span>}
        {isWorkElsewhere && <span className={styles.live} />}
        <Icon name="chevronDown" size={14} />
      </button>
      <Opened over={switching}>
        {(_, close) => <SpaceSheet workbench={workbench} current={current} close={close} />}
      </Opened>
    </>
  )
}
