import { type ReactNode, useContext, useLayoutEffect, useRef } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { animateWideDetail, type DetailView, detailEntry } from './detailMotion.ts'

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
  const last = useRef<DetailView>(undefined)

  useLayoutEffect(() => {
    const next = { selection, depth, visible, nested }
    const before = last.current ?? (enterOnMount ? { ...next, selection: undefined, depth: 0 } : next)
    last.current = next
    const entry = detailEntry(before, next)
    const element = container.current
    if (!entry || !element) return
    const movesByItself = element.querySelector(':scope > .keep-pane > .im-split-home')
    if (!movesByItself) return animateWideDetail(element, entry === 'backward')
  }, [selection, depth, visible, nested])

  return (
    <div ref={container} className={className}>
      {children}
    </div>
  )
}
