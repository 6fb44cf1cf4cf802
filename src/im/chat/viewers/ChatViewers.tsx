/*
 * Connects the layers of a chat that fill the screen with the viewers that draw them. Each takes
 * what to show from its layer, adds what the viewer must fetch or save through the chat's
 * messaging, and hands `onClose` on. The picture layer does the most: its gallery holds the list
 * and the current index, and turning pages or loading older pictures goes through it.
 */
import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { docBytesFor, videoStreamUrl } from '#files/relay/chatFiles.ts'
import { resolvedImageUrl } from '#files/relay/chatMedia.ts'
import { canForward } from '#forward/canForward.ts'
import { MapOpenSheet } from '#location/maps/MapOpenSheet.tsx'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { VideoViewerPortal } from '#media/viewer/video/FullscreenVideoViewer.tsx'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useVisit } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'

/** The pictures of the chat, beginning with the one that was tapped. */
export function ImageLayer({ layer: { gallery, isInChat }, onClose }: LayerProps<'images'>) {
  const { ctl } = useIm()
  const { layers } = useVisit()
  const { error, hasOlder, images, index, isLoadingOlder } = useStore(gallery)
  // The gallery must hold at least one picture and a valid index for as long as this layer is
  // drawn.
  const { file, message } = images[index]!
  const { failed, url = '' } = useLoadedPicture(chatPicture(ctl, file.fileId, file.name), true)
  // Those to which the user may turn next.
  const beside = (step: number) => {
    // Before the first and after the last picture there is none, and nothing is loaded for that
    // side.
    const image = images[index + step]
    return image && chatPicture(ctl, image.file.fileId, image.file.name)
  }
  // The neighbours wait until the current picture has its address, so they don't compete with it.
  useLoadedPicture(beside(1), url !== '')
  useLoadedPicture(beside(-1), url !== '')
  // The gallery ends together with the layer, whichever way the viewer is left.
  const close = () => {
    gallery.close()
    onClose()
  }
  // The viewer goes first, and the picture in sight at that moment is forwarded as a single
  // message.
  const forward = () => {
    close()
    layers.show({ kind: 'forward', messages: [message], merge: false })
  }
  // The key holds the place as well as the file, so one file sent in two messages counts as two
  // pictures. Older ones and forwarding are offered only from within the chat.
  return (
    <ImageViewerPortal
      src={url}
      failed={failed}
      mediaType={imageMimeOf(file.name)}
      imageKey={`${message.seq}:${file.fileId}`}
      page={{ index, count: images.length }}
      onPage={gallery.stepImageViewer}
      srcAt={(at) => images[at] && resolvedImageUrl(images[at].file.fileId)}
      hasOlder={isInChat && hasOlder}
      olderLoading={isLoadingOlder}
      olderError={error}
      onLoadOlder={() => void gallery.loadOlderViewerImages()}
      onForward={isInChat && canForward(message) ? forward : undefined}
      onClose={close}
      duoImFullscreen
    />
  )
}

export function VideoLayer({ layer: { message, name, url }, onClose }: LayerProps<'video'>) {
  const { ctl, messaging } = useIm()
  const { files, sending } = messaging
  const fileId = parseFileBody(message.body)?.fileId ?? ''
  // Undefined while no transfer of this file is running.
  const savePct = useStore(sending.transfers, ({ running }) => running.get(fileId)?.pct)
  return (
    <VideoViewerPortal
      src={url}
      renew={() => videoStreamUrl(ctl, fileId)}
      name={name}
      savePct={savePct}
      onSave={() => void files.openMessageFile(message)}
      onClose={onClose}
      duoImFullscreen
    />
  )
}

export function PreviewLayer({ layer: { file, message }, onClose }: LayerProps<'preview'>) {
  const { ctl, messaging } = useIm()
  const { fileId, name, size } = file
  return (
    <FilePreviewScreen
      documentKey={`im:${fileId}`}
      name={name}
      size={size}
      load={async () => (await docBytesFor(ctl, fileId, size)) ?? undefined}
      onSave={() => {
        // The preview closes before the file is opened, which starts from the message and not from
        // the bytes loaded for the preview.
        onClose()
        void messaging.files.openMessageFile(message)
      }}
      onClose={onClose}
    />
  )
}

export const PlaceLayer = ({ layer: { place }, onClose }: LayerProps<'place'>) => (
  <MapOpenSheet place={place} onClose={onClose} />
)
