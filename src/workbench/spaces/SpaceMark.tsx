/*
 * Draws a space's icon at half the mark's size, in the pair of colours that its tone picks for the
 * theme. An unknown or empty icon id gets the first entry of spaceIcons.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { avatarPairs } from '#ui/theme/avatarColors.ts'
import { useTheme } from '#ui/theme/themes.ts'
import styles from './SpaceMark.module.css'
import { spaceIconOf } from './spaceIcons.ts'

/** The sign of a space on its colour. */
export function SpaceMark({ icon, size = 40 }: { icon: string; size?: number }) {
  const [theme] = useTheme()
  const { id, tone } = spaceIconOf(icon)
  const [background, color] = avatarPairs[theme === 'dark' ? 'dark' : 'light'][tone]!
  return (
    <span className={styles.mark} style={{ width: size, height: size, background, color }} aria-hidden="true">
      <Icon name={id} size={Math.round(size * 0.5)} full />
    </span>
  )
}
