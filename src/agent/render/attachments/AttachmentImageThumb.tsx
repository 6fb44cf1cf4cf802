/*
 * Shows a picture as a bubble in the message and, after a tap, in a full-screen viewer. The bubble
 * passes its `src` and media type to `viewing`, which holds them while the viewer is open, so the
 * viewer draws from the same source.
 */
import { type ReactNode, useContext } from 'react'
import { ImgBubble } from '#media/cards/ImgBubble.tsx'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { mediaSourceItem } from '#shared/media/mediaItems.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { AiReportContext } from '../contexts.ts'

interface Props {
  picture: PictureLoader
  name: string
  /** Stands in for a picture that can't be had. */
  fallback: ReactNode
}

/** A picture that was sent as a file; a tap shows it on the whole screen. */
export function AttachmentImageThumb({ picture, name, fallback }: Props) {
  // May be missing; `onReport` then gets no function.
  const report = useContext(AiReportContext)
  const viewing = useOver<{ src: string; mediaType: string }>()
  return (
    <>
      <ImgBubble
        picture={picture}
        name={name}
        fallback={fallback}
        onOpen={(src, mediaType) => viewing.open({ src, mediaType })}
      />
      <Opened over={viewing}>
        {(viewed, close) => (
          <ImageViewerPortal
            {...viewed}
            duoImFullscreen
            onReport={
              report &&
              (() => {
                // The viewer closes before the report starts, so it doesn't stay open over what
                // the report brings up.
                close()
                report(mediaSourceItem('image', { name }))
              })
            }
            onClose={close}
          />
        )}
      </Opened>
    </>
  )
}
