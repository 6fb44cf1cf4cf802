import { Children, type ReactNode, useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { PaneActiveContext, useAnyOverlayOpen } from '#ui/layers/back.ts'
import { trackBottomChrome } from '#ui/pageChrome.ts'
import { TabGlass, type TabOrigin } from './TabGlass.ts'
import './tabBar.css'

interface Props {
  /** None while the bar stands aside for another one. */
  selected: string | undefined
  /** Shared by every bar of the shell, so that the indicator goes on from where it stood. */
  origin: TabOrigin
  label: string
  /** The tab buttons. */
  children: ReactNode
}

/** The tabs with the glass behind the chosen one. Under a sheet or dialog it keeps its room unseen. */
export function BottomTabBar({ selected, origin, label, children }: Props) {
  const bar = useRef<HTMLElement>(null)
  const [glass] = useState(() => new TabGlass(origin))
  const shown = useContext(PaneActiveContext)
  const covered = useAnyOverlayOpen()
  const count = Children.count(children)
  useLayoutEffect(() => glass.attach(bar.current!), [glass, count])
  useLayoutEffect(() => glass.select(shown ? selected : undefined), [glass, shown, selected, count])
  useEffect(() => trackBottomChrome(bar.current!), [])

  return (
    <nav
      ref={bar}
      className="tabbar"
      aria-label={label}
      hidden={selected === undefined}
      data-covered={covered || undefined}
    >
      <span className="tabbar-glass" aria-hidden="true" />
      {children}
    </nav>
  )
}
