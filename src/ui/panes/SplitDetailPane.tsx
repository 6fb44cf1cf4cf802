import { type ReactNode, useContext, useRef } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { useDetailMotion } from './detailMotion.ts'

interface Props {
  selection: unknown
  depth: number
  nested?: boolean
  children?: ReactNode
}

/** The detail column beside a list; it moves a little when it shows something else. */
export function SplitDetailPane({ selection, depth, nested = false, children }: Props) {
  const visible = useContext(PaneActiveContext)
  const container = useRef<HTMLDivElement>(null)
  const isInnerMoving = () => container.current?.querySelector(':scope > .keep-pane > .im-split-home')
  useDetailMotion({ selection, depth, visible, nested }, () => (isInnerMoving() ? null : container.current))

  return (
    <div ref={container} className="im-split-right">
      {children}
    </div>
  )
}
