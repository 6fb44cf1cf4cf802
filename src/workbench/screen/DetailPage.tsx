import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { focusPage } from '#ui/layers/focusReturn.ts'
import styles from './GroupWorkbench.module.css'

/** A result or task that lies over the stage. Whoever draws it gives it that one's id as its key. */
export function DetailPage({ isWide, children }: { isWide: boolean; children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => focusPage(page.current!), [])
  return (
    <div ref={page} tabIndex={-1} className={styles.page} data-wide={isWide || undefined}>
      {children}
    </div>
  )
}
