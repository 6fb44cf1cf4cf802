/*
 * Shows an attachment by its kind. Expired ones are only named, plain files get a button that
 * opens them, and sound gets a player that asks for an address through its callback. Pictures and
 * videos go through a loader that waits until their box is near the viewport, then asks the
 * workbench's files for an address. A failure ends in a message with a retry, and the retry
 * changes the loader's key.
 */
import { useRef, useState } from 'react'
import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'
import { chatPicture } from '#media/cards/chatPictures.ts'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { errorMessage } from '#relay/errors.ts'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { lateWord } from '#ui/layers/lateWord.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { DownloadBadge, FileButton, FileProblem } from '../files/FileAction.tsx'
import type { CommentFile } from '../records/comment.ts'
import { useNearViewport } from '../results/cards/useNearViewport.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import styles from './CommentAttachment.module.css'

/**
 * The viewer's code is imported on demand, so a discussion can show its pictures without it.
 */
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
  // These are called without their object, so they must not rely on `this`.
  const { comment, download, openCommentFile } = workbench.files
  // Comes before everything else, so no address is requested for a file that has expired.
  if (expired) return <p className={styles.expired}>{`${name} · ${tr('已过期')}`}</p>
  if (kind === 'file') return <FileButton file={file} run={() => openCommentFile(cardId, commentId, file)} />
  const save = () => download(cardId, commentId, file)
  // A picture has its own button for saving within `Seen`, so only sound and video get one below.
  return (
    <>
      {kind === 'audio' ? (
        <div className={styles.sound}>
          <AudioPlayer resolve={async () => (await comment(cardId, commentId, fileId)).url} />
        </div>
      ) : (
        <Seen {...props} save={save} />
      )}
      {kind !== 'image' && <FileButton file={file} run={save} />}
    </>
  )
}

/** A picture or video, fetched once it comes near. */
function Seen({ cardId, commentId, file, save, workbench }: Props & { save: () => Promise<void> }) {
  const tr = useWorkbenchTr()
  const { fileId, kind, name } = file
  const box = useRef<HTMLDivElement>(null)
  const isNear = useNearViewport(box)
  // Part of the loader's key: a retry turns 'f1 0' into 'f1 1', which makes it a different picture
  // to load rather than the one that failed.
  const [tries, setTries] = useState(0)
  const [problem, setProblem] = useState('')
  // Holds the address that was on show when the picture was tapped; the viewer gets that one.
  const viewing = useOver<string>()
  const loader: PictureLoader = {
    key: `${fileId} ${tries}`,
    // Doesn't reject: the error's text is kept for the message and no address is returned. The old
    // text is cleared first, so that a new try doesn't show the reason of the one before.
    async load() {
      setProblem('')
      try {
        return (await workbench.files.comment(cardId, commentId, fileId)).url
      } catch (error) {
        setProblem(errorMessage(error))
        return undefined
      }
    },
    // Addresses work for a while only.
    forget: () => {},
    onChance: chatPicture(workbench.signIn.ctl, fileId, name).onChance!,
  }
  const { broken, failed, url } = useLoadedPicture(loader, isNear)
  // Without an address and without a failure it is still waiting, which also holds while it is far
  // from the viewport. A picture that failed to load can still be saved as a file; for a video
  // that button stands outside. If no error text was kept, general words take its place.
  return (
    <div ref={box} className={styles.media} data-kind={kind} data-waits={(!url && !failed) || undefined}>
      {failed && <FileProblem text={problem || tr('附件加载失败')} onRetry={() => setTries(tries + 1)} />}
      {failed && kind === 'image' && <FileButton file={file} run={save} />}
      {!url && !failed && <Spinner size={18} />}
      {url && kind === 'video' && (
        // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for it
        <video src={url} aria-label={name} controls playsInline preload="metadata" onError={broken} />
      )}
      {url && kind === 'image' && (
        <>
          <button type="button" onClick={() => viewing.open(url)}>
            <GivenPicture src={url} alt={name} onError={broken} />
          </button>
          <DownloadBadge file={file} run={save} />
        </>
      )}
      <Opened over={viewing}>
        {(src, close) => (
          <ImageViewer
            src={src}
            mediaType={imageMimeOf(name)}
            imageKey={fileId}
            onSave={() => void save().catch(lateWord(name))}
            onClose={close}
          />
        )}
      </Opened>
    </div>
  )
}
