import { useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { SpaceMark } from './SpaceMark.tsx'
import { SpaceSheet } from './SpaceSheet.tsx'
import styles from './SpaceSwitcher.module.css'
import { spacesOf } from './Spaces.ts'
import { hubSpaceName } from './spaceIcons.ts'

/** Names the open space in the header, and leads to the others. */
export function SpaceSwitcher({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const [isOpen, setIsOpen] = useState(false)
  const { activeId, spaces } = useStore(spacesOf(workbench))
  const current = spaces.find(({ id }) => id === activeId) ?? spaces[0]
  const name = hubSpaceName(current ?? { name: '' }, tr)
  const isWorkElsewhere = spaces.some((space) => space !== current && space.runningCount > 0)
  return (
    <>
      <button
        type="button"
        className={styles.trigger}
        aria-label={`${tr('切换工作台')}：${name}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(true)}
      >
        <SpaceMark icon={current?.icon ?? ''} size={28} />
        <span className={styles.name}>{name}</span>
        {spaces.length > 1 && <span className={styles.count}>{spaces.length}</span>}
        {isWorkElsewhere && <span className={styles.live} />}
        <Icon name="chevronDown" size={14} />
      </button>
      {isOpen && <SpaceSheet workbench={workbench} current={current} close={() => setIsOpen(false)} />}
    </>
  )
}
