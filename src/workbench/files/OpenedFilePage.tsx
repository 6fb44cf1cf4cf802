import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { lateWord } from '#ui/layers/lateWord.ts'
import type { Close } from '#ui/layers/Over.tsx'
import type { OpenedFile } from './FileClient.ts'

/** The file that somebody has opened in a workbench, over everything else there. */
export function OpenedFilePage({ file, close }: { file: OpenedFile; close: Close }) {
  const { key, load, name, save, size } = file
  return (
    <FilePreviewScreen
      documentKey={key}
      name={name}
      size={size}
      load={load}
      onSave={() => void save().catch(lateWord(name))}
      onClose={close}
    />
  )
}
