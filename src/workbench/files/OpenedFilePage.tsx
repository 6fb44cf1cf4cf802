import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import type { FileClient } from './FileClient.ts'

/** The file that somebody has opened in a workbench, over everything else there. */
export function OpenedFilePage({ files: { opened } }: { files: FileClient }) {
  const tr = useTr()
  const { file } = useStore(opened)
  if (!file) return null
  const save = () => file.save().catch((error) => showToast(errorMessage(error) || tr('下载失败')))
  return (
    <FilePreviewScreen
      key={file.key}
      documentKey={file.key}
      name={file.name}
      size={file.size}
      load={file.load}
      onSave={() => void save()}
      onClose={opened.close}
    />
  )
}
