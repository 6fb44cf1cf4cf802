import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import styles from './ChatImage.module.css'

/** A picture that the message carries; one that lies on the computer alone shows nothing yet. */
export const ChatImage = ({ img }: { img: Pick<ImagePart, 'mediaType' | 'dataBase64' | 'source'> }) =>
  img.dataBase64 ? (
    <img
      className={styles.image}
      src={`data:${img.mediaType};base64,${img.dataBase64}`}
      alt={img.source ?? 'image'}
      loading="lazy"
      decoding="async"
    />
  ) : null
