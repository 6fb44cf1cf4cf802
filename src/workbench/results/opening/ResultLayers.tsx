/*
 * Draws three layers over the workbench: the editor, the part that `ResultOpening` holds, and the
 * file that `workbench.files` holds. `Opened` hands the open value and its `close` to a child, and
 * `OpenedResult` picks the viewer by kind. Documents take the third way, since `ResultOpening`
 * puts them into `files.opened` and not into its own layer.
 */
import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { OpenedFilePage } from '../../files/OpenedFilePage.tsx'
import type { ResultAttachment } from '../../records/result.ts'
import type { Workbench } from '../../Workbench.ts'
import { ResultEditor } from '../editing/ResultEditor.tsx'
import { type OpenedPart, resultOpeningOf } from './ResultOpening.ts'

/**
 * The sheet and the viewers come by dynamic import, so their code isn't loaded along with the
 * workbench.
 */
const ForwardSheet = onDemand(async () => (await import('#forward/content/ForwardSheet.tsx')).ForwardSheet)
const ImageViewer = onDemand(async () => (await import('#media/viewer/ImageViewer.tsx')).ImageViewerPortal)
const VideoViewer = onDemand(
  async () => (await import('#media/viewer/video/FullscreenVideoViewer.tsx')).VideoViewerPortal,
)

/** What lies over a workbench because of its results: the editor, an opened file, the way into a chat. */
export const ResultLayers = ({ workbench }: { workbench: Workbench }) => (
  <>
    <ResultEditor workbench={workbench} />
    <Opened over={resultOpeningOf(workbench).opened}>
      {(what, close) => <OpenedResult workbench={workbench} what={what} close={close} />}
    </Opened>
    <Opened over={workbench.files.opened}>
      {(file, close) => <OpenedFilePage file={file} close={close} />}
    </Opened>
  </>
)

interface Props {
  workbench: Workbench
  what: OpenedPart
  close: Close
}

/**
 * Each kind of `OpenedPart` has its case and there is no default, so a new kind needs one here or
 * nothing is drawn for it.
 */
function OpenedResult({ workbench, what, close }: Props) {
  switch (what.kind) {
    case 'share':
      return <ForwardSheet ctl={workbench.signIn.ctl} payload={what.payload} onClose={close} />
    case 'image':
      return <OpenedPicture workbench={workbench} file={what.file} close={close} />
    case 'video': {
      const { fileId, name } = what.file
      // The promise is dropped here, so a failed download has to be reported by `lateWord`; nobody
      // else would hear of it.
      const save = () => void workbench.files.downloadOriginal(what.file).catch(lateWord(name))
      // Asks for an address by file id again, with the same call that gave `what.url`, so the
      // viewer isn't bound to the first one.
      const renew = () => workbench.files.original(fileId)
      return <VideoViewer src={what.url} renew={renew} name={name} onSave={save} onClose={close} />
    }
  }
}

interface PictureProps extends Omit<Props, 'what'> {
  file: ResultAttachment
}

/**
 * A component of its own because it uses a hook, which may not be called in just one branch of the
 * switch above.
 */
function OpenedPicture({ workbench, file, close }: PictureProps) {
  const { fileId, name } = file
  // Until the picture has an address the viewer gets an empty one, and `failed` tells it apart
  // from a picture that won't come.
  const { failed, url = '' } = useLoadedPicture(chatPicture(workbench.signIn.ctl, fileId, name), true)
  return (
    <ImageViewer src={url} failed={failed} mediaType={imageMimeOf(name)} imageKey={fileId} onClose={close} />
  )
}
