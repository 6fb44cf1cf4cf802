import { type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import { focusPage } from '#ui/layers/focusReturn.ts'
import { PageTitleContext } from '#ui/panes/PageTitleContext.ts'
import styles from './GroupWorkbench.module.css'

/** A result or task that lies over the stage. Whoever draws it gives it that one's id as its key. */
export function DetailPage({ isWide, children }: { isWide: boolean; children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null)
  const titleId = useId()
  useLayoutEffect(() => focusPage(page.current!), [])
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no form
    <div
      ref={page}
      role="group"
      aria-labelledby={titleId}
      tabIndex={-1}
      className={styles.page}
      data-wide={isWide || undefined}
    >
      <PageTitleContext value={titleId}>{children}</PageTitleContext>
    </div>
  )
}
