import type { CSSProperties, ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { SplitLeft } from './splitWidth.ts'
import './splitHome.css'

interface HandleProps {
  split: SplitLeft
  /** Says what it moves, where that isn't a list. */
  label?: string
  title?: string
}

/** The bar between two columns: dragged, moved by the arrow keys, reset by a double click. */
export function SplitHandle({ split, label, title }: HandleProps) {
  const tr = useTr()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved.
    <div
      role="separator"
      tabIndex={0}
      className="im-split-handle"
      aria-orientation="vertical"
      aria-label={label ?? tr('拖动调整列表宽度')}
      title={title}
      aria-valuenow={Math.round(split.width)}
      aria-valuemin={split.min}
      aria-valuemax={split.max}
      onPointerDown={split.onPointerDown}
      onKeyDown={split.onKeyDown}
      onDoubleClick={split.reset}
    />
  )
}

interface Props {
  split: SplitLeft
  /** The list column. */
  list: ReactNode
  /** The detail column, a `SplitDetailPane`. */
  children: ReactNode
}

/** A list and its detail side by side. */
export function SplitHome({ split, list, children }: Props) {
  return (
    <div
      className="im-split-home"
      data-resizing={split.dragging || undefined}
      style={{ '--im-left-w': `${split.width}px` } as CSSProperties}
    >
      <div className="im-split-left">{list}</div>
      <SplitHandle split={split} />
      {children}
    </div>
  )
}
