import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import type { AttachmentTileItem } from './attachmentTiles.ts'

type DraftImage = Pick<AttachmentTileItem, 'source' | 'thumb'>

interface Props {
  item: DraftImage
  /** The pictures beside it, and itself: then one can turn to them. */
  among?: readonly DraftImage[]
  onTurn?: (index: number) => void
  onClose: () => void
}

/** Shows a picture that isn't sent yet on the whole screen. */
export function DraftImageViewer({ item, among = [], onTurn, onClose }: Props) {
  const index = among.indexOf(item)
  const turns = onTurn && among.length > 1
  return (
    <ImageViewerPortal
      src={item.thumb ?? ''}
      mediaType="image/jpeg"
      draft={item.source && { source: item.source }}
      page={turns ? { index, count: among.length } : undefined}
      onPage={turns ? (step) => onTurn(Math.min(among.length - 1, Math.max(0, index + step))) : undefined}
      srcAt={(at) => among[at]?.thumb}
      onClose={onClose}
    />
  )
}
