/*
 * A button that shows the mode it leads to, not the one that is on: a keyboard while talking, the
 * given icon while typing. It keeps no state, so the owner has to pass the new mode back in.
 */
import { useTr } from '#i18n/locale.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'

interface Props {
  voiceMode: boolean
  /**
   * Is given the mode to change to.
   */
  onToggle: (voiceMode: boolean) => void
  /** What stands for talking. */
  icon?: IconName
  iconSize?: number
}

/** Takes a composer from typing to talking and back. */
export function VoiceModeToggle({ voiceMode, onToggle, icon = 'mic', iconSize = 24 }: Props) {
  const tr = useTr()
  return (
    <IconButton
      icon={voiceMode ? 'keyboard' : icon}
      size={iconSize}
      label={tr(voiceMode ? '切换到键盘' : '切换到语音')}
      data-mode={voiceMode ? 'voice' : 'keyboard'}
      onMouseDown={preventButtonFocusSteal}
      onClick={() => onToggle(!voiceMode)}
    />
  )
}
