import { useTr } from '#i18n/locale.ts'
import type { ComposerPlace } from '#media/capture/camera/InterruptedPhotos.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { takePhotoFile } from './takeFiles.ts'

interface Props {
  /** A photo that was just taken. */
  onPhoto: (files: File[]) => void
  onAlbum: () => void
  /** Translated. */
  title?: string
  /** What a message can take, translated. */
  note?: string
  /** Where a photo is awaited during which the phone ends the app. */
  composer?: ComposerPlace
  close: Close
}

/** Asks where a picture comes from. */
export function ImageSourceSheet({ onPhoto, onAlbum, title, note, composer, close }: Props) {
  const tr = useTr()
  return (
    <Sheet title={title ?? tr('发送图片')} subtitle={note} close={close}>
      <Row
        icon="camera"
        title={tr('拍照')}
        leads="nowhere"
        onClick={() => {
          close()
          void takePhotoFile(composer).then(onPhoto)
        }}
      />
      <Row
        icon="image"
        title={tr('从相册选取')}
        leads="nowhere"
        onClick={() => {
          close()
          onAlbum()
        }}
      />
    </Sheet>
  )
}
