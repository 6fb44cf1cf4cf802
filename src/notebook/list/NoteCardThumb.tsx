import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import type { NotebookRequest } from '../store/notebookRequest.ts'
import styles from './NoteCard.module.css'
import { useNotePicture } from './useNotePicture.ts'

/** A note's first picture. One from elsewhere isn't shown: it could tell who looks at the list. */
export function NoteCardThumb({ src, request }: { src: string; request: NotebookRequest }) {
  const address = useNotePicture(src, request)
  return address && <GivenPicture className={styles.picture} src={address} alt="" loading="lazy" />
}
