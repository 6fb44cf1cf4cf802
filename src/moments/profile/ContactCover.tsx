import { MomentImageTile } from '../media/MomentImageTile.tsx'
import styles from './profile.module.css'

/** The picture that somebody has chosen to stand above their posts. */
export const ContactCover = ({ file }: { file: string }) => (
  <div className={styles.cover}>
    <MomentImageTile key={file} image={{ file }} />
  </div>
)
