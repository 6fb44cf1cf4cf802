import type { ComposerPlace } from '#media/capture/camera/InterruptedPhotos.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import type { Translate } from '#shared/text/translate.ts'
import { takePhotoFile, takeVideoFile } from '../attachments/takeFiles.ts'
import type { PlusTrayItem } from '../tray/PlusTray.tsx'

interface Options {
  place: ComposerPlace
  imagesOnly?: boolean
  /** Opens the app's own picker for photos. */
  pickGallery?: () => void
  add: (files: readonly File[]) => void
}

/** What the tray of a workbench composer offers. */
export function trayItems({ imagesOnly, pickGallery, place, add }: Options, tr: Translate): PlusTrayItem[] {
  const from = (files: Promise<File[]>) => void files.then(add)
  const photo = {
    key: 'photo',
    icon: 'camera',
    label: tr('拍照'),
    onClick: () => from(takePhotoFile(place)),
  } as const
  const album = (open: () => void) =>
    ({ key: 'album', icon: 'image', label: tr('相册'), onClick: open }) as const
  if (imagesOnly) {
    return [album(pickGallery ?? (() => from(chooseFiles({ accept: 'image/*', multiple: true })))), photo]
  }
  return [
    photo,
    { key: 'video', icon: 'video', label: tr('拍视频'), onClick: () => from(takeVideoFile()) },
    ...(pickGallery ? [album(pickGallery)] : []),
    {
      key: 'file',
      icon: 'paperclip',
      label: tr('文件'),
      onClick: () => from(chooseFiles({ multiple: true })),
    },
  ]
}
