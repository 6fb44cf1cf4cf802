/*
 * Draws images as a figure, with a caption above them and, for a single image, its file name
 * below.
 */
import { lastSegment } from '#shared/files/paths.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { MessageImageDeck } from '../media/MessageImageDeck.tsx'
import styles from './tools.module.css'

/** Pictures that the assistant wants people to see. */
export function ShownImages({ images, caption }: { images: readonly ImagePart[]; caption: unknown }) {
  // A caption of null or undefined, or one of blanks, becomes empty text and draws no figcaption.
  const words = String(caption ?? '').trim()
  const name = images.length === 1 && lastSegment(images[0]?.source ?? '')
  return (
    <figure className={styles.photos}>
      {words && <figcaption>{words}</figcaption>}
      <MessageImageDeck images={images} />
      {name && (
        <p className={styles.fileName}>
          <Glyph char="📷" size={14} /> {name}
        </p>
      )}
    </figure>
  )
}
