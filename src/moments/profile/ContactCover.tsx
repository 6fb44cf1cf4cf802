import { MomentPicture } from '../media/MomentPicture.tsx'
import styles from './profile.module.css'

/** The picture that somebody has chosen to stand above their posts. */
export const ContactCover = ({ file }: { file: string }) => (
  <div className={styles.cover}>
    <MomentPicture key={file} image={{ file }} />
  </div>
)
