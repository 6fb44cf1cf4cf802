import { avatarPairs } from '#ui/theme/avatarColors.ts'
import { useTheme } from '#ui/theme/themes.ts'

/** Bots have a colour of their own, one of those that faces have. */
export function useBotColors() {
  const [theme] = useTheme()
  const [soft, ink] = avatarPairs[theme === 'dark' ? 'dark' : 'light'][7]
  return { soft, ink }
}
