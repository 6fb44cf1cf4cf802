/*
 * Loads a web page from a file and shows it in a `GuestFrame`, or tells why it can't. An effect
 * runs `findPage` for each size and attempt, and what it finds lands in `page`, which decides
 * between spinner, frame and notice. Only a failed load offers a retry, which raises `attempt` and
 * so runs the effect again.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { runsFramesApart } from '#platform/plugins/miniAppScreen.ts'
import { htmlPreviewMaxBytes } from '#shared/files/filePreview.ts'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import documentStyles from '../document/document.module.css'
import type { LoadFile } from '../document/PreviewDocument.ts'
import { tooLargeText } from '../PreviewError.ts'
import { decodePreviewText } from '../parsing/decodePreviewText.ts'
import styles from './HtmlPreview.module.css'
import { htmlPreviewFrame } from './htmlPreviewFrame.ts'

interface Props {
  name: string
  /** 0 when nobody knows it yet. */
  size: number
  load: LoadFile
}

type Page = { html: string } | { error: 'size' | 'isolation' | 'load' }

async function findPage(load: LoadFile, size: number, signal: AbortSignal): Promise<Page> {
  if (size > htmlPreviewMaxBytes) return { error: 'size' }
  // Asked before loading, so that no file is fetched for a page that can't be shown.
  if (!(await runsFramesApart())) return { error: 'isolation' }
  const file = await load(signal)
  if (!file) return { error: 'load' }
  // An unknown size of 0 passes the first check, so the loaded file is measured as well.
  if (file.size > htmlPreviewMaxBytes) return { error: 'size' }
  const { text } = decodePreviewText(new Uint8Array(await file.arrayBuffer()))
  return { html: htmlPreviewFrame(text) }
}

/** A web page with its own scripts, cut off from everything else. */
export function HtmlPreview({ name, size, load }: Props) {
  const tr = useTr()
  const [page, setPage] = useState<Page>()
  const [attempt, setAttempt] = useState(0)
  // Keeps `load` out of the effect's dependencies: a new function from the parent's next render
  // doesn't start the loading over.
  const latestLoad = useEffectEvent(load)

  useEffect(() => {
    const ended = new AbortController()
    setPage(undefined)
    // An aborted run may still settle; its outcome is dropped, or it could replace that of a newer
    // one.
    void findPage((signal) => latestLoad(signal), size, ended.signal)
      .catch((): Page => ({ error: 'load' }))
      .then((page) => ended.signal.aborted || setPage(page))
    return () => ended.abort()
  }, [size, attempt])

  if (!page) {
    return (
      <p className={documentStyles.waiting} role="status">
        <Spinner /> {tr('加载中…')}
      </p>
    )
  }
  if ('html' in page) {
    const { html } = page
    const leave = () => setPage({ error: 'load' })
    return <GuestFrame html={html} title={name} className={styles.frame} onLeave={leave} />
  }
  if (page.error === 'load')
    return <ErrorState scene="message" message={tr('加载失败')} onRetry={() => setAttempt(attempt + 1)} />
  return (
    <EmptyState
      scene="message"
      text={tr(page.error === 'size' ? tooLargeText : '当前版本无法预览 HTML，请保存后打开')}
    />
  )
}
