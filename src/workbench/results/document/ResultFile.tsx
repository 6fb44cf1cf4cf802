import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { formatSizeCeil } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { ResultAttachment, WorkbenchResult } from '../../records/result.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { resultOpeningOf } from '../opening/ResultOpening.ts'
import { pictureOf, resultKindIcons, resultMediaKind } from '../resultContent.ts'
import styles from './ResultFile.module.css'

interface Props {
  workbench: Workbench
  result: WorkbenchResult
  file: ResultAttachment
}

/** The file of a result. */
export function ResultFile(props: Props) {
  const { workbench, result, file } = props
  if (resultMediaKind(result) !== 'audio') return <Opener {...props} />
  return <AudioPlayer resolve={() => workbench.files.original(file.fileId)} />
}

/** What it looks like, or its name. A tap opens it. */
function Opener({ workbench, result, file }: Props) {
  const tr = useWorkbenchTr()
  const picture = result.kind === 'image' ? file : pictureOf(result)
  const loader = picture && chatPicture(workbench.signIn.ctl, picture.fileId, picture.name)
  const { broken, url } = useLoadedPicture(loader, true)
  const { kind } = result
  return (
    <button
      type="button"
      className={url ? styles.picture : styles.file}
      aria-label={`${tr('打开文件')} ${file.name}`}
      data-video={kind === 'video' || undefined}
      data-once
      onClick={() => void resultOpeningOf(workbench).open(result)}
    >
      {url ? (
        <img src={url} alt="" onError={broken} />
      ) : (
        <>
          <Icon name={resultKindIcons[kind]} size={20} full />
          <span className={styles.name}>{file.name}</span>
          <span className={styles.size}>{formatSizeCeil(file.size)}</span>
        </>
      )}
      {url && kind === 'video' && (
        <span className={styles.play}>
          <Icon name="play" size={20} full />
        </span>
      )}
    </button>
  )
}
