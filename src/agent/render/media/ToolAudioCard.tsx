/*
 * Puts a player for a sound of the computer above a foot with its name, a save button and a report
 * button. Playing goes through the audio source context and saving through the document context,
 * so either can be there without the other. If playing isn't possible, the fallback replaces the
 * whole card, the save button included.
 */
import { type ReactNode, useContext, useState } from 'react'
import { useDownload } from '#files/phone/useDownload.ts'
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
  const files = useContext(HostDocumentContext)
  const report = useContext(AiReportContext)
  // Nothing sets it back, so after one broken sound the fallback stays until the component is
  // mounted anew.
  const [isUnplayable, setIsUnplayable] = useState(false)
  // Without the document context the key is undefined, but the hook must still be called in each
  // render.
  const isSaving = useDownload(files?.keyOf(path)) !== undefined
  if (!canPlay || isUnplayable) return fallback
  // Shows the whole path where it has no last segment, so the label is never left empty by that.
  const name = lastSegment(path) || path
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
          disabled={!files}
          busy={isSaving}
          onClick={() => void files?.save(path)}
        >
          {isSaving ? tr('下载中…') : tr('保存')}
        </Button>
        {report && <ReportButton onReport={() => report(mediaSourceItem('audio', { path }))} />}
      </footer>
    </section>
  )
}
