import { type ReactNode, useContext, useRef } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { useDetailMotion } from './detailMotion.ts'

interface Props {
  className?: string
  selection: unknown
  depth: number
  enterOnMount?: boolean
  nested?: boolean
  children?: ReactNode
}

/** The detail column beside a list; it moves a little when it shows something else. */
export function SplitDetailPane(props: Props) {
  const {
    className = 'im-split-right',
    selection,
    depth,
    enterOnMount = false,
    nested = false,
    children,
  } = props
  const visible = useContext(PaneActiveContext)
  const container = useRef<HTMLDivElement>(null)
  const next = { selection, depth, visible, nested }
  const isInnerMoving = () => container.current?.querySelector(':scope > .keep-pane > .im-split-home')
  useDetailMotion(
    next,
    () => (isInnerMoving() ? null : container.current),
    enterOnMount ? { ...next, selection: undefined, depth: 0 } : next,
  )

  return (
    <div ref={container} className={className}>
      {children}
    </div>
  )
}
