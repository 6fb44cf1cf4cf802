/*
 * Gives the members a column of adjustable width with a handle beside it. The chosen width lives
 * in a ColumnWidth store, which dragging, the arrow keys and the reset all write to; undefined
 * there means no choice, and a width is derived from the window instead.
 */
import { type KeyboardEvent, type ReactNode, useRef } from 'react'
import { keyValue } from '#platform/keyValue.ts'
import { SplitHandle } from '#ui/panes/SplitHome.tsx'
import { ColumnWidth, useColumnDrag } from '#ui/panes/splitWidth.ts'
import { useWindowSize } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import {
  clampMembersWidth,
  keptMembersWidth,
  mobileRosterMaxWidth,
  mobileRosterMinWidth,
} from './membersWidth.ts'

/**
 * Created once per module, so mounted columns share one width and it outlasts unmounting.
 */
const membersWidth = new ColumnWidth(keptMembersWidth(keyValue))
/**
 * Three tenths of the window, within 216 to 286: 800 gives 240, 600 gives 216 and 1200 gives 286.
 */
const usualWidth = (windowWidth: number) => Math.round(Math.min(286, Math.max(216, windowWidth * 0.3)))

/** The members beside the stage, as wide as the user wants them. */
export function MembersColumn({ children }: { children: ReactNode }) {
  const tr = useWorkbenchTr()
  const column = useRef<HTMLDivElement>(null)
  const { width: windowWidth } = useWindowSize()
  const chosen = useStore(membersWidth)
  // A choice is clamped for display without being overwritten, so it applies again once the window
  // is wide enough.
  const width = chosen === undefined ? usualWidth(windowWidth) : clampMembersWidth(chosen, windowWidth)
  // Measures the parent, as the column may share less than the window; before mounting, or at a
  // width of 0, the window stands in.
  const clamp = (wanted: number) =>
    clampMembersWidth(wanted, column.current?.parentElement?.clientWidth || windowWidth)
  const drag = useColumnDrag(membersWidth, () => ({ width, clamp }))

  function onKeyDown(event: KeyboardEvent) {
    // Other keys yield undefined and return before preventDefault, so Tab and the rest keep
    // working.
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    const isReset = ['Enter', 'Backspace', '0'].includes(event.key)
    if (!step && !isReset) return
    event.preventDefault()
    // From 240, the right arrow asks for 260, or 288 with Shift, before clamping.
    membersWidth.choose(step ? clamp(width + step * (event.shiftKey ? 48 : 20)) : undefined)
  }

  const split = {
    ...drag,
    width,
    min: mobileRosterMinWidth,
    max: mobileRosterMaxWidth,
    onKeyDown,
    reset: () => membersWidth.choose(undefined),
  }
  return (
    <>
      <div ref={column} style={{ flex: 'none', width, minHeight: 0 }}>
        {children}
      </div>
      <SplitHandle
        split={split}
        label={tr('拖动调整成员栏与工作台列表宽度')}
        title={tr('拖动调整宽度，双击恢复默认')}
      />
    </>
  )
}
