import type { SignedIn } from '#files/relay/chatFiles.ts'
import { resolvedImageUrl } from '#files/relay/chatMedia.ts'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { VideoViewerPortal } from '#media/viewer/video/FullscreenVideoViewer.tsx'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { useStore } from '#ui/useStore.ts'
import type { MomentImage } from '../records/moment.ts'
import { imageNameOf } from './momentPicture.ts'
import type { Viewing } from './Viewing.ts'

interface Props {
  viewing: Viewing
  ctl: SignedIn
}

export function ViewingLayer({ viewing, ctl }: Props) {
  const { images, video } = useStore(viewing)
  return (
    <>
      {images && <Images viewing={viewing} ctl={ctl} {...images} />}
      {video && (
        <VideoViewerPortal src={video.url} name={video.name} muted={video.muted} onClose={viewing.close} />
      )}
    </>
  )
}

function Images({ ctl, index, list, viewing }: Props & { list: readonly MomentImage[]; index: number }) {
  const image = list[index]!
  const name = imageNameOf(image)
  const { failed, url = '' } = useLoadedPicture(chatPicture(ctl, image.file, name), true)
  return (
    <ImageViewerPortal
      src={url}
      failed={failed}
      mediaType={imageMimeOf(name)}
      page={{ index, count: list.length }}
      onPage={viewing.turn}
      srcAt={(at) => list[at] && resolvedImageUrl(list[at].file)}
      onClose={viewing.close}
    />
  )
}
