/*
 * Draws the small square before a name. A file shows its picture if there is a url, else a play
 * sign for a video or a short label for other kinds; a folder shows its icon. Both are hidden from
 * screen readers, since the name stands beside them.
 */
import type { CSSProperties } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { avatarPairs } from '#ui/theme/avatarColors.ts'
import { useTheme } from '#ui/theme/themes.ts'
import { fileKindBadge } from '../files/fileKindBadge.ts'
import styles from './DriveTile.module.css'

interface Props {
  name: string
  /** Its small picture. */
  url?: string
  onBroken?: () => void
}

/** What a file is, as a picture or in a word. */
export function DriveFileTile({ name, url, onBroken }: Props) {
  // Judged by the name alone. The colour goes to the stylesheet as `--kind`.
  const { color, kind, label } = fileKindBadge(name)
  const isVideo = kind === 'video'
  return (
    <span className={styles.tile} style={{ '--kind': color } as CSSProperties} aria-hidden="true">
      {url ? (
        <>
          <GivenPicture className={styles.picture} src={url} alt="" loading="lazy" onError={onBroken} />
          {isVideo && (
            <span className={styles.play}>
              <Icon name="play" size={12} full />
            </span>
          )}
        </>
      ) : isVideo ? (
        <Icon name="play" size={16} full />
      ) : (
        label
      )}
    </span>
  )
}

export function DriveFolderTile({ isTrashed }: { isTrashed?: boolean }) {
  const [theme] = useTheme()
  // A fixed pair, so all folders look alike. Themes other than `dark` take the light colours.
  const [background, color] = avatarPairs[theme === 'dark' ? 'dark' : 'light'][3]
  return (
    <span
      className={`${styles.tile} ${styles.folder}`}
      data-trashed={isTrashed || undefined}
      style={{ background, color }}
      aria-hidden="true"
    >
      <Icon name="folder" size={20} full />
    </span>
  )
}
