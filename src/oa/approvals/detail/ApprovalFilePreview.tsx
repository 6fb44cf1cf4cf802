/*
 * Opens an attachment over the whole app: documents in the file preview screen, pictures and
 * videos in their viewers. The viewers need an address, so the file is loaded first, and a page
 * with a status and a retry button stands in meanwhile. The file and its address are held by
 * `source`, not by this component.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { useTr } from '#i18n/locale.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { VideoViewerPortal } from '#media/viewer/video/FullscreenVideoViewer.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import styles from './ApprovalFilePreview.module.css'
import type { AttachedFile, attachmentKind } from './AttachedFile.ts'

interface Props {
  source: Pick<AttachedFile, 'address' | 'letGo' | 'load'>
  kind: ReturnType<typeof attachmentKind>
  name: string
  size: number
  onClose: Close
  onSave: () => void
}

/** An attachment over the whole app. */
export function ApprovalFilePreview(props: Props) {
  const { source, kind, name, size, onClose, onSave } = props
  if (kind !== 'document') return <MediaPreview {...props} />
  return <FilePreviewScreen name={name} size={size} load={source.load} onClose={onClose} onSave={onSave} />
}

/**
 * An object once there is something to show, otherwise the key of a state text; `typeof` tells
 * them apart.
 */
type Media = { src: string; mediaType: string } | keyof typeof states

/**
 * `missing` means that the load brought no file, `broken` that a viewer raised an error over one
 * it had. Both offer a retry.
 */
const states = { loading: '正在打开…', missing: '下载失败,检查一下网络', broken: '预览失败' }

function MediaPreview({ source, kind, name, onClose, onSave }: Props) {
  const tr = useTr()
  const [media, setMedia] = useState<Media>('loading')
  const find = async () => {
    // The load has to come first: `address` gives an empty string until the file is kept. When
    // there is no file, `undefined` goes on to the callers, which turn it into `missing`.
    const file = await source.load()
    return file && { src: source.address(), mediaType: file.type }
  }
  const load = useEffectEvent(async () => setMedia((await find()) ?? 'missing'))
  useEffect(() => void load(), [])
  const retry = async () => {
    // Going back to `loading` also takes the retry button away until the answer is in.
    setMedia('loading')
    setMedia((await find()) ?? 'missing')
  }

  /** What can't be shown may have been damaged on its way. */
  const drop = () => {
    // Without this a retry would get the same damaged file back, since `load` hands out what it
    // has already fetched.
    source.letGo()
    setMedia('broken')
  }

  if (typeof media === 'object') {
    const shown = { ...media, onClose, onSave }
    // Error events of images and videos don't bubble, so the span listens in the capture phase. It
    // hears the viewers although they are portals, because React passes events along the component
    // tree.
    return (
      <span onErrorCapture={drop}>
        {kind === 'image' ? (
          <ImageViewerPortal {...shown} original={find} />
        ) : (
          <VideoViewerPortal src={media.src} name={name} onClose={onClose} onSave={onSave} />
        )}
      </span>
    )
  }
  return (
    <OverDialog label={name} close={onClose}>
      <div className={styles.page}>
        <PageHeader
          title={name}
          onBack={onClose}
          actions={<IconButton icon="download" label={tr('保存')} onClick={onSave} />}
        />
        <div className={styles.state}>
          <p role="status">{tr(states[media])}</p>
          {media !== 'loading' && <Button onClick={() => void retry()}>{tr('重试')}</Button>}
        </div>
      </div>
    </OverDialog>
  )
}
