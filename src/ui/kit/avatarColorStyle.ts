import { fnv1a } from '#shared/text/fnv1a.ts'
import { avatarPairs } from '../theme/avatarColors.ts'
import { currentTheme } from '../theme/themes.ts'

/** Ground and letter of a face without picture; the same name has the same pair on every device. */
export function avatarColorStyle(name: string, theme = currentTheme()) {
  const pairs = avatarPairs[theme === 'dark' ? 'dark' : 'light']
  const key = name.trim().toLowerCase()
  const [background, color] = pairs[key ? fnv1a(key) % pairs.length : 0]!
  return { background, color }
}
