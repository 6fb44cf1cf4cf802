import { type ReactNode, useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { HostDocumentContext } from '#markdown/HostDocumentContext.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { mediaSourceItem } from '#shared/media/mediaItems.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { AiReportContext, HostAudioSourceContext } from '../contexts.ts'
import { HostSound } from './HostSound.tsx'
import styles from './mediaCards.module.css'
import { ReportButton } from './ReportButton.tsx'

interface Props {
  path: string
  /** Stands in for a sound that can't be played here. */
  fallback?: ReactNode
}

/** A sound that lies on the computer, to be heard and kept. */
export function ToolAudioCard({ path, fallback }: Props) {
  const tr = useTr()
  const canPlay = useContext(HostAudioSourceContext) !== undefined
  const save = useContext(HostDocumentContext)?.save
  const report = useContext(AiReportContext)
  const [isUnplayable, setIsUnplayable] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  if (!canPlay || isUnplayable) return fallback
  const name = lastSegment(path) || path
  const keep = async () => {
    setIsSaving(true)
    await save?.(path)
    setIsSaving(false)
  }
  return (
    <section className={styles.card}>
      <HostSound path={path} onUnplayable={() => setIsUnplayable(true)} />
      <footer className={styles.foot}>
        <span className={styles.name}>
          <Icon name="speaker" size={16} full />
          <bdi>{name}</bdi>
        </span>
        <Button
          size="small"
          kind="text"
          aria-label={`${tr('下载文件')}: ${name}`}
          disabled={!save}
          busy={isSaving}
          onClick={() => void keep()}
        >
          {isSaving ? tr('下载中…') : tr('保存')}
        </Button>
        {report && <ReportButton onReport={() => report(mediaSourceItem('audio', { path }))} />}
      </footer>
    </section>
  )
}
