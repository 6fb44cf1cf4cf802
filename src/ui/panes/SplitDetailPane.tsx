import { type ReactNode, useContext, useId, useLayoutEffect, useRef } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { focusPage } from '../layers/focusReturn.ts'
import { useDetailMotion } from './detailMotion.ts'
import { PageTitleContext } from './PageTitleContext.ts'

interface Props {
  selection: unknown
  depth: number
  nested?: boolean
  /** Something was opened from the list. */
  open?: boolean
  /** It then stands in the list's place, as a page of its own. */
  isPage?: boolean
  children?: ReactNode
}

/** The detail column beside a list; it moves a little when it shows something else. */
export function SplitDetailPane({
  selection,
  depth,
  nested = false,
  open = false,
  isPage = false,
  children,
}: Props) {
  const visible = useContext(PaneActiveContext)
  const container = useRef<HTMLDivElement>(null)
  const isInnerMoving = () => container.current?.querySelector(':scope > .keep-pane > .im-split-home')
  useDetailMotion({ selection, depth, visible, nested }, () => (isInnerMoving() ? null : container.current))

  // What was open from the start takes the focus from no row.
  const wasOpen = useRef(open)
  useLayoutEffect(() => {
    const isOpened = open && !wasOpen.current
    wasOpen.current = open
    if (isOpened) return focusPage(container.current!, isPage && visible)
  }, [open])

  const titleId = useId()
  return (
    <div
      ref={container}
      className="im-split-right"
      {...(isPage && { role: 'group', tabIndex: -1, 'aria-labelledby': titleId })}
    >
      <PageTitleContext value={isPage ? titleId : undefined}>{children}</PageTitleContext>
    </div>
  )
}
