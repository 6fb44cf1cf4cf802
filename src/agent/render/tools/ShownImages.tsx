import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { Glyph } from '#ui/Glyph.tsx'
import { ChatImage } from '../ChatImage.tsx'
import styles from './tools.module.css'

const fileNameOf = ({ source = '' }: ImagePart) => source.split(/[/\\]/).findLast(Boolean)

/** Pictures that the assistant wants people to see. */
export function ShownImages({ images, caption }: { images: readonly ImagePart[]; caption: unknown }) {
  const words = String(caption ?? '').trim()
  return (
    <figure className={styles.photos}>
      {words && <figcaption>{words}</figcaption>}
      {images.map((image, index) => {
        const name = fileNameOf(image)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the images of a result stay as they are
          <div key={index}>
            <ChatImage img={image} />
            {name && (
              <p className={styles.fileName}>
                <Glyph char="📷" size={14} /> {name}
              </p>
            )}
          </div>
        )
      })}
    </figure>
  )
}
