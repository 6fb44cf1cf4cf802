import { useRef, useState } from 'react'
import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { errorMessage } from '#relay/errors.ts'
import { fileBadgeOf } from '#shared/files/fileBadge.ts'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { formatSizeCeil } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import type { CommentFile } from '../records/comment.ts'
import { useNearViewport } from '../results/cards/useNearViewport.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import styles from './CommentAttachment.module.css'

const ImageViewer = onDemand(async () => (await import('#media/viewer/ImageViewer.tsx')).ImageViewerPortal)

interface Props {
  workbench: Workbench
  /** The result or task. */
  cardId: string
  /** The comment that carries it; a task's own file has the task's id here too. */
  commentId: string
  file: CommentFile
}

/** A file that came with a comment or a task: a picture, something that plays, or its name. */
export function CommentAttachment(props: Props) {
  const tr = useWorkbenchTr()
  const { cardId, commentId, file, workbench } = props
  const { expired, fileId, kind, name } = file
  if (expired) return <p className={styles.expired}>{`${name} · ${tr('已过期')}`}</p>
  if (kind === 'file') return <FileButton {...props} />
  if (kind !== 'audio') return <Seen {...props} />
  const resolve = async () => (await workbench.files.comment(cardId, commentId, fileId)).url
  return (
    <div className={styles.sound}>
      <AudioPlayer resolve={resolve} />
    </div>
  )
}

/** A picture or video, fetched once it comes near. */
function Seen(props: Props) {
  const tr = useWorkbenchTr()
  const { cardId, commentId, file, workbench } = props
  const { fileId, kind, name } = file
  const box = useRef<HTMLDivElement>(null)
  const isNear = useNearViewport(box)
  const [tries, setTries] = useState(0)
  const [isOpen, setIsOpen] = useState(false)
  const loader: PictureLoader = {
    key: `${fileId} ${tries}`,
    load: async () => (await workbench.files.comment(cardId, commentId, fileId)).url,
    // Addresses work for a while only.
    forget: () => {},
  }
  const { broken, failed, url } = useLoadedPicture(loader, isNear)
  if (failed) {
    return (
      <div ref={box}>
        <p role="alert" className={styles.trouble}>
          {tr('附件加载失败')}
          <Button kind="text" size="small" onClick={() => setTries(tries + 1)}>
            {tr('重试')}
          </Button>
        </p>
        <FileButton {...props} />
      </div>
    )
  }
  return (
    <div ref={box} className={styles.media} data-waits={!url || undefined}>
      {!url && <Spinner size={18} />}
      {url && kind === 'video' && (
        // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for it
        <video src={url} aria-label={name} controls playsInline preload="metadata" onError={broken} />
      )}
      {url && kind === 'image' && (
        <button type="button" onClick={() => setIsOpen(true)}>
          <img src={url} alt={name} onError={broken} />
        </button>
      )}
      {url && isOpen && (
        <ImageViewer
          src={url}
          mediaType={imageMimeOf(name)}
          imageKey={fileId}
          onSave={() => void workbench.files.download(cardId, commentId, fileId)}
          onClose={() => setIsOpen(false)}
        />
      )}
    </div>
  )
}

function FileButton({ cardId, commentId, file, workbench }: Props) {
  const tr = useWorkbenchTr()
  const [isBusy, setIsBusy] = useState(false)
  const [problem, setProblem] = useState('')
  const { name, size } = file
  const badge = fileBadgeOf(name)
  const open = async () => {
    setIsBusy(true)
    setProblem('')
    try {
      await workbench.files.openCommentFile(cardId, commentId, file)
    } catch (error) {
      setProblem(errorMessage(error) || tr('附件加载失败'))
    }
    setIsBusy(false)
  }
  return (
    <>
      <button
        type="button"
        className={styles.file}
        aria-label={`${tr('打开文件')} ${name}`}
        disabled={isBusy}
        data-once
        onClick={() => void open()}
      >
        <span className={styles.badge} style={{ backgroundColor: badge.color }}>
          {badge.label}
        </span>
        <span className={styles.about}>
          <span className={styles.name}>{name}</span>
          {size > 0 && <span className={styles.size}>{formatSizeCeil(size)}</span>}
        </span>
        {isBusy ? <Spinner size={16} /> : <Icon name="download" size={16} full />}
      </button>
      {problem && (
        <p role="alert" className={styles.trouble}>
          {problem}
          <Button kind="text" size="small" onClick={() => void open()}>
            {tr('重试')}
          </Button>
        </p>
      )}
    </>
  )
}
