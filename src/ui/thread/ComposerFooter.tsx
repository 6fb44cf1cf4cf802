import { type ReactNode, useLayoutEffect, useRef } from 'react'
import './composerFooter.css'

/** The line under a composer: what runs at its start, the note on AI at its end. */
export const ComposerFooter = ({ children }: { children: ReactNode }) => (
  <div className="composer-footer">{children}</div>
)

/** Measures a hidden footer with that note, so that the tab bar never covers it. */
export function AiNoteProbe({ children }: { children: ReactNode }) {
  const strip = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = strip.current!
    const { style } = document.documentElement
    let width: number | undefined
    const measure = () => {
      const box = element.getBoundingClientRect()
      if (width !== undefined && box.width !== width) style.removeProperty('--nav-footer-height')
      width = box.width
      style.setProperty('--nav-note-height', `${box.height}px`)
    }
    const sizes = globalThis.ResizeObserver && new ResizeObserver(measure)
    sizes?.observe(element)
    measure()
    return () => {
      sizes?.disconnect()
      style.removeProperty('--nav-note-height')
      style.removeProperty('--nav-footer-height')
    }
  }, [])

  return (
    <div ref={strip} className="composer-footer-probe" aria-hidden="true">
      <ComposerFooter>{children}</ComposerFooter>
    </div>
  )
}
