/*
 * Shows a filed attachment as a button, which opens a preview from where the file can also be
 * saved. Thumbnail, preview and saving share one `AttachedFile`, which is let go when the
 * component goes away, or after a save that is still running. The download itself belongs to
 * `downloads`, so this component only follows it by its key.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { downloads } from '#files/phone/Downloads.ts'
import { showSaveToast } from '#files/phone/saveToast.ts'
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { useDownload } from '#files/phone/useDownload.ts'
import { useTr } from '#i18n/locale.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { attachmentSizeText } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { OfficeViewProps } from '../../OfficeView.ts'
import styles from './ApprovalAttachment.module.css'
import { ApprovalFilePreview } from './ApprovalFilePreview.tsx'
import { AttachedFile, attachmentKind } from './AttachedFile.ts'

interface Props extends Pick<OfficeViewProps, 'organisation'> {
  /** The ids of both. */
  approval: string
  file: string
  name: string
  size: number
  /** It was filed as a picture, whatever its name says. */
  isPicture: boolean
}

/** A picture or a name, which opens the file. */
export function ApprovalAttachment({ organisation, approval, file, name, size, isPicture }: Props) {
  const tr = useTr()
  // Made once and kept over all renders, so it stays with the ids of the first one.
  const [source] = useState(() => new AttachedFile(organisation.signIn, approval, file))
  // Empty means that the name is shown, which is also what happens again if the picture can't be
  // displayed.
  const [thumbnail, setThumbnail] = useState('')
  const previewing = useOver()
  const key = `approval:${approval}:${file}`
  const isSaving = useDownload(key) !== undefined
  // Lets the cleanup wait for a running save. The promise has its failures caught, so the file is
  // let go after a failed save too.
  const saving = useRef<Promise<unknown>>(undefined)
  const loadThumbnail = useEffectEvent(async () => {
    // The address is asked for only after loading has brought something; otherwise the name stays.
    if (isPicture && (await source.load())) setThumbnail(source.address())
  })
  useEffect(() => {
    void loadThumbnail()
    // What is being saved comes first.
    return () => void (saving.current?.then(source.letGo) ?? source.letGo())
  }, [source])

  const save = () => {
    // A second tap during a download must not start another one.
    if (isSaving) return
    saving.current = downloads
      .bring({ key, name }, async (_, signal) => {
        const blob = await source.load()
        // Ends in the `catch` below, which tells of the failure.
        if (!blob) throw new Error('no file')
        const base64 = await blobToBase64(blob)
        // Loading and converting take time, so a download cancelled meanwhile must not write a
        // file any more.
        if (!signal.aborted) await saveFileFromBase64(base64, name, blob.type || undefined)
      })
      .catch((error) => isShareCancelled(error) || showSaveToast(tr('下载失败'), name))
  }

  return (
    <>
      <button
        type="button"
        className={thumbnail ? styles.picture : styles.file}
        aria-label={`${tr('预览')} ${name}`}
        onClick={() => previewing.open(true)}
      >
        {thumbnail ? (
          <GivenPicture src={thumbnail} alt="" onError={() => setThumbnail('')} />
        ) : (
          <>
            <Icon name="paperclip" size={16} full />
            <span className={styles.name}>{name}</span>
            <small className={styles.size}>{isSaving ? tr('下载中…') : attachmentSizeText(size)}</small>
          </>
        )}
      </button>
      <Opened over={previewing}>
        {(_, close) => (
          <ApprovalFilePreview
            source={source}
            kind={attachmentKind(name, isPicture)}
            name={name}
            size={size}
            onClose={close}
            onSave={save}
          />
        )}
      </Opened>
    </>
  )
}
