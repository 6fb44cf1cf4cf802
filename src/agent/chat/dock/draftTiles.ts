import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { pictureUrl } from '#media/cards/pictureUrl.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import type { DraftAttachment } from '../sending/ComposerDraft.ts'
import { isUploading, type PendingFileEntry } from '../sending/enclosures/DraftFiles.ts'
import { imageDraftOriginals } from '../sending/enclosures/ImageDraftStore.ts'

const tiles = new WeakMap<ImagePart, AttachmentTileItem>()
let made = 0

/** How the composer shows a picture that goes along. */
export function draftTile({ image }: DraftAttachment): AttachmentTileItem {
  const known = tiles.get(image)
  if (known) return known
  const tile: AttachmentTileItem = {
    key: `image-${++made}`,
    kind: 'image',
    thumb: pictureUrl(image),
    source: imageDraftOriginals.get(image),
  }
  tiles.set(image, tile)
  return tile
}

/** How the composer shows a file or a video that goes along. */
export const fileTile = (file: PendingFileEntry): AttachmentTileItem => ({
  key: file.id,
  kind: file.isVideo ? 'video' : 'file',
  name: file.name,
  size: file.size,
  pct: file.percent,
  uploading: isUploading(file),
  error: file.error !== undefined,
})
