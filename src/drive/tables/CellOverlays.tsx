import type { CSSProperties } from 'react'
import { useStore } from '#ui/useStore.ts'
import { presenceColor } from '../shared/presenceColor.ts'
import type { Present } from '../shared/sharedKind.ts'
import { CellEditor } from './CellEditor.tsx'
import styles from './CellOverlays.module.css'
import { boxOf, type GridLayout } from './gridLayout.ts'
import { inCell, type TableEditing } from './TableEditing.ts'
import type { CellPlace } from './tableKind.ts'

interface Props {
  editing: TableEditing
  layout: GridLayout
  others: readonly Present<CellPlace>[]
  /** Whether they belong to the first column, which stands still beside the others. */
  inFirst: boolean
}

/** What lies over the cells where people are at work. A cell may move or be hidden beneath it. */
export function CellOverlays({ editing, inFirst, layout, others }: Props) {
  const busy = useStore(editing.busy, ({ now }) => inCell(now?.what))
  const boxIn = (cell: CellPlace) => {
    const box = boxOf(layout, cell)
    return box && (box.left === 0) === inFirst ? box : undefined
  }
  const own = busy && boxIn(busy.cell)
  return (
    <>
      {others.map(({ place, username }) => {
        const box = boxIn(place)
        if (!box) return null
        return (
          <div
            key={JSON.stringify([username, place.row, place.col])}
            className={styles.frame}
            style={{ ...box, '--person': presenceColor(username) } as CSSProperties}
            data-top={box.top === 0 || undefined}
          >
            <span className={styles.name}>{username}</span>
          </div>
        )
      })}
      {own && busy.kind !== 'text' && <div className={styles.frame} style={own} />}
      {own && busy.kind === 'text' && (
        <CellEditor key={JSON.stringify(busy.cell)} editing={editing} busy={busy} box={own} layout={layout} />
      )}
    </>
  )
}
