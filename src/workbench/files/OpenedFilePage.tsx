import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import type { OpenedFile } from './FileClient.ts'

/** The file that somebody has opened in a workbench, over everything else there. */
export function OpenedFilePage({ file, close }: { file: OpenedFile; close: Close }) {
  const tr = useTr()
  const save = () => file.save().catch((error) => showToast(errorMessage(error) || tr('下载失败')))
  return (
    <FilePreviewScreen
      documentKey={file.key}
      name={file.name}
      size={file.size}
      load={file.load}
      onSave={() => void save()}
      onClose={close}
    />
  )
}
