import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './WidgetFrame.module.css'
import { WidgetPages } from './WidgetPages.ts'
import { WidgetWait } from './WidgetWait.tsx'
import { finishedMarkup, widgetDocument } from './widgetDocument.ts'

interface Props {
  html: string
  title?: string
  /** The model is still writing it. */
  growing?: boolean
}

/** A small page that the assistant wrote: it works, and can't reach anything outside its frame. */
export function WidgetFrame({ html, title, growing = false }: Props) {
  const written = growing ? finishedMarkup(html) : html
  const [pages] = useState(() => new WidgetPages(written))
  const { hasLeft, shown, next } = useStore(pages)
  useEffect(() => pages.write(written, growing), [pages, written, growing])
  useEffect(() => pages.dispose, [pages])
  return (
    <figure className={styles.widget}>
      {title && <figcaption className={styles.title}>{title}</figcaption>}
      {hasLeft ? (
        <Gone />
      ) : isBlank(shown.html) && !next ? (
        <WidgetWait />
      ) : (
        <Pages pages={pages} name={title || 'widget'} />
      )}
    </figure>
  )
}

function Pages({ pages, name }: { pages: WidgetPages; name: string }) {
  const { shown, next, height } = useStore(pages)
  return [shown, next].map(
    (page) =>
      page && (
        <GuestFrame
          key={page.id}
          html={widgetDocument(page.html)}
          title={name}
          className={page === shown ? styles.frame : styles.next}
          style={{ height }}
          onMessage={(data) => pages.told(page.id, data)}
          onLeave={() => pages.left(page.id)}
        />
      ),
  )
}

function Gone() {
  const tr = useTr()
  return <p className={styles.gone}>{tr('这条内容暂时无法显示')}</p>
}
