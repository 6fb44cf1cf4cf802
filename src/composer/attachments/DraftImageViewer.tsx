import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import type { AttachmentTileItem } from './attachmentTiles.ts'

interface Props {
  item: Pick<AttachmentTileItem, 'source' | 'thumb'>
  onClose: () => void
}

/** Shows a picture that isn't sent yet on the whole screen. */
export const DraftImageViewer = ({ item: { source, thumb = '' }, onClose }: Props) => (
  <ImageViewerPortal
    src={thumb}
    mediaType="image/jpeg"
    draft={source && { source }}
    onClose={onClose}
  />
)
