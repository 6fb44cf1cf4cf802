/*
 * Draws a widget's HTML in guest frames and keeps them in step while the text grows. The markup,
 * cut to what is finished, goes into a WidgetPages store, which decides what page is shown and
 * what page loads behind it. Heights and departures come back from the frames through told and
 * left, and the store's new view redraws the figure. Before a frame is drawn, a record shared by
 * all widgets here is asked whether this one was running when the app froze.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { RunningWidgets } from './RunningWidgets.ts'
import styles from './WidgetFrame.module.css'
import { type WidgetPage, WidgetPages } from './WidgetPages.ts'
import { WidgetWait } from './WidgetWait.tsx'
import { finishedMarkup, widgetDocument } from './widgetDocument.ts'

/**
 * Hiding or leaving the app must reach this record, or a widget that was still open when the app
 * was closed would count as one that froze it.
 */
const running = new RunningWidgets(keyValue)
document.addEventListener('visibilitychange', () => running.setSeen(document.visibilityState === 'visible'))
window.addEventListener('pagehide', () => running.setSeen(false))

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
  // A blank shown page with a next one still needs Pages, because next can only load and tell its
  // height once its frame is mounted.
  const { hasLeft, shown, next } = useStore(pages)
  // Asked once, at mount; later markup doesn't change the answer, only the button does.
  const [mayRun, setMayRun] = useState(() => !running.hasHalted(written))
  // The first run changes nothing, as the store was created with the same markup.
  useEffect(() => pages.write(written, growing), [pages, written, growing])
  useEffect(() => pages.dispose, [pages])
  return (
    <figure className={styles.widget}>
      {title && <figcaption className={styles.title}>{title}</figcaption>}
      {!mayRun ? (
        <Halted onRun={() => setMayRun(true)} />
      ) : hasLeft ? (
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
  const { shown, next } = useStore(pages)
  // The id as key lets the next page keep its iframe when it becomes the shown one: only its class
  // changes. Without it the frame would load again.
  return [shown, next].map(
    (page) =>
      page && (
        <Page
          key={page.id}
          pages={pages}
          page={page}
          name={name}
          className={page === shown ? styles.frame : styles.next}
        />
      ),
  )
}

interface PageProps {
  pages: WidgetPages
  page: WidgetPage
  name: string
  className?: string
}

function Page({ pages, page: { id, html }, name, className }: PageProps) {
  const height = useStore(pages, ({ height }) => height)
  // start returns the function that ends the run, which React calls at unmount or before other
  // html starts. A freeze prevents that call, and so the entry stays.
  useEffect(() => running.start(html), [html])
  return (
    <GuestFrame
      html={widgetDocument(html)}
      title={name}
      className={className}
      style={{ height }}
      onMessage={(data) => pages.told(id, data)}
      onLeave={() => pages.left(id)}
    />
  )
}

function Halted({ onRun }: { onRun: () => void }) {
  const tr = useTr()
  return (
    <div className={styles.halted}>
      {tr('上次运行时应用停住了，所以它不再自动运行。')}
      <Button size="small" kind="primary" icon="play" onClick={onRun}>
        {tr('运行')}
      </Button>
    </div>
  )
}

function Gone() {
  const tr = useTr()
  return <p className={styles.gone}>{tr('这条内容暂时无法显示')}</p>
}
