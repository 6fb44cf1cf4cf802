import { type ReactNode, useContext, useState } from 'react'
import { ImgBubble } from '#media/cards/ImgBubble.tsx'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { mediaSourceItem } from '#shared/media/mediaItems.ts'
import { AiReportContext } from '../contexts.ts'

interface Props {
  picture: PictureLoader
  name: string
  /** Stands in for a picture that can't be had. */
  fallback: ReactNode
}

/** A picture that was sent as a file; a tap shows it on the whole screen. */
export function AttachmentImageThumb({ picture, name, fallback }: Props) {
  const report = useContext(AiReportContext)
  const [viewed, setViewed] = useState<{ src: string; mediaType: string }>()
  const close = () => setViewed(undefined)
  return (
    <>
      <ImgBubble
        picture={picture}
        name={name}
        fallback={fallback}
        onOpen={(src, mediaType) => setViewed({ src, mediaType })}
      />
      {viewed && (
        <ImageViewerPortal
          {...viewed}
          duoImFullscreen
          onReport={
            report &&
            (() => {
              close()
              report(mediaSourceItem('image', { name }))
            })
          }
          onClose={close}
        />
      )}
    </>
  )
}
