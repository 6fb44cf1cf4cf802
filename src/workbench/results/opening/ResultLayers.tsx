import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { errorMessage } from '#relay/errors.ts'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { showToast } from '#ui/layers/toast.ts'
import { onDemand } from '#ui/onDemand.tsx'
import { useStore } from '#ui/useStore.ts'
import { OpenedFilePage } from '../../files/OpenedFilePage.tsx'
import type { ResultAttachment } from '../../records/result.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { ResultEditor } from '../editing/ResultEditor.tsx'
import { resultOpeningOf } from './ResultOpening.ts'

const ForwardSheet = onDemand(async () => (await import('#forward/content/ForwardSheet.tsx')).ForwardSheet)
const ImageViewer = onDemand(async () => (await import('#media/viewer/ImageViewer.tsx')).ImageViewerPortal)
const VideoViewer = onDemand(
  async () => (await import('#media/viewer/video/FullscreenVideoViewer.tsx')).VideoViewerPortal,
)

/** What lies over a workbench because of its results: the editor, an opened file, the way into a chat. */
export const ResultLayers = ({ workbench }: { workbench: Workbench }) => (
  <>
    <ResultEditor workbench={workbench} />
    <Opened workbench={workbench} />
    <OpenedFilePage files={workbench.files} />
  </>
)

function Opened({ workbench }: { workbench: Workbench }) {
  const { ctl } = workbench.signIn
  const opening = resultOpeningOf(workbench)
  const { opened } = useStore(opening)
  switch (opened?.kind) {
    case 'share':
      return <ForwardSheet ctl={ctl} payload={opened.payload} onClose={opening.close} />
    case 'image':
      return <OpenedPicture workbench={workbench} file={opened.file} />
    case 'video': {
      const { fileId, name } = opened.file
      const save = () =>
        workbench.files
          .downloadOriginal(fileId, name)
          .catch((error) => showToast(errorMessage(error) || workbenchTr('下载失败')))
      return <VideoViewer src={opened.url} name={name} onSave={() => void save()} onClose={opening.close} />
    }
  }
  return null
}

function OpenedPicture({ workbench, file }: { workbench: Workbench; file: ResultAttachment }) {
  const { fileId, name } = file
  const { failed, url = '' } = useLoadedPicture(chatPicture(workbench.signIn.ctl, fileId, name), true)
  const { close } = resultOpeningOf(workbench)
  return (
    <ImageViewer src={url} failed={failed} mediaType={imageMimeOf(name)} imageKey={fileId} onClose={close} />
  )
}
