import { type ReactNode, useContext, useEffect, useLayoutEffect, useRef } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { trackTopChrome } from '../pageChrome.ts'

const heightVariable = '--pane-header-height'

/** The header element of a page. The element around it knows its height; Android's status bar suits it. */
export function PaneHeader({ className = '', children }: { className?: string; children: ReactNode }) {
  const header = useRef<HTMLElement>(null)
  const paneActive = useContext(PaneActiveContext)

  useEffect(() => {
    if (paneActive && header.current) return trackTopChrome(header.current)
  }, [paneActive])

  useLayoutEffect(() => {
    const element = header.current
    const page = element?.parentElement
    if (!element || !page) return
    let isMounted = true
    const publish = () => {
      const height = `${element.offsetHeight}px`
      // What else measures itself at first does so before the whole page is styled anew.
      queueMicrotask(() => isMounted && page.style.setProperty(heightVariable, height))
    }
    const sizes = new ResizeObserver(publish)
    sizes.observe(element)
    publish()
    return () => {
      isMounted = false
      sizes.disconnect()
      page.style.removeProperty(heightVariable)
    }
  }, [])

  return (
    <header ref={header} className={`pane-frost ${className}`}>
      {children}
    </header>
  )
}
