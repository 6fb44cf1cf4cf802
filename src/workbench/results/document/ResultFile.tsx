/*
 * Shows the attachment of a result by its kind: a picture to click, a player for audio, or a plain
 * file button. The picture is loaded first, and which layout is drawn depends on whether its url
 * has arrived. Opening goes through `resultOpeningOf`, saving through the workbench's files.
 */
import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useStillWanted } from '#ui/layers/useStillWanted.ts'
import { DownloadBadge, FileButton } from '../../files/FileAction.tsx'
import type { ResultAttachment, WorkbenchResult } from '../../records/result.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { resultOpeningOf } from '../opening/ResultOpening.ts'
import { pictureOf, resultMediaKind } from '../resultContent.ts'
import styles from './ResultFile.module.css'

interface Props {
  workbench: Workbench
  result: WorkbenchResult
  file: ResultAttachment
}

/** The file of a result: what it looks or sounds like, and a way to open or save it. */
export function ResultFile({ workbench, result, file }: Props) {
  const { files, signIn } = workbench
  const kind = resultMediaKind(result)
  // An image is its own picture; another kind has one only if `pictureOf` finds it. Without one
  // the loader is undefined, yet the hook below still runs, as hooks must on every render.
  const picture = kind === 'image' ? file : pictureOf(result)
  const loader = picture && chatPicture(signIn.ctl, picture.fileId, picture.name)
  const { broken, url } = useLoadedPicture(loader, true)
  const beginWish = useStillWanted()
  // The wish begins at the click, not while drawing, so each opening passes on one of its own.
  const open = () => resultOpeningOf(workbench).open(result, beginWish())
  const save = () => files.downloadOriginal(file)
  if (url && kind === 'image') {
    return (
      <div className={styles.seen}>
        <Picture url={url} name={file.name} onOpen={open} onBroken={broken} />
        <DownloadBadge file={file} run={save} />
      </div>
    )
  }
  // An image without a url ends up here too. Its button opens it, as there is no picture to click;
  // once a picture or a player is there, the button saves instead.
  return (
    <div className={styles.seen}>
      {kind === 'audio' && <AudioPlayer resolve={() => files.original(file.fileId)} />}
      {url && <Picture isVideo url={url} name={file.name} onOpen={open} onBroken={broken} />}
      <FileButton file={file} run={url || kind === 'audio' ? save : open} />
    </div>
  )
}

interface PictureProps {
  url: string
  name: string
  isVideo?: boolean
  onOpen: () => unknown
  onBroken: () => void
}

function Picture({ url, name, isVideo, onOpen, onBroken }: PictureProps) {
  const tr = useWorkbenchTr()
  return (
    <button
      type="button"
      className={styles.picture}
      aria-label={isVideo ? `${tr('播放')} ${name}` : name}
      data-video={isVideo}
      data-once
      onClick={() => void onOpen()}
    >
      <GivenPicture src={url} alt="" onError={onBroken} />
      {isVideo && (
        <span className={styles.play}>
          <Icon name="play" size={20} full />
        </span>
      )}
    </button>
  )
}
