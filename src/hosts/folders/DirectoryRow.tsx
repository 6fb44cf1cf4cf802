import type { ReactNode } from 'react'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Row } from '#ui/kit/Row.tsx'

interface Props {
  icon: IconName
  name: ReactNode
  /** Says what a press does, where that isn't plain. */
  tooltip?: string
  /** A press brings the file to the phone. */
  downloads?: boolean
  disabled?: boolean
  onOpen: () => void
  onLong?: () => void
}

const holdMs = 480

/** Something in a folder that can be opened, and held for more. */
export function DirectoryRow({ icon, name, tooltip, downloads, disabled, onOpen, onLong }: Props) {
  const hold = useLongPress(() => onLong?.(), holdMs)
  return (
    <Row
      icon={icon}
      title={name}
      tooltip={tooltip}
      value={downloads && <Icon name="download" size={16} full />}
      leads={downloads ? 'nowhere' : 'on'}
      disabled={disabled}
      onClick={onOpen}
      hold={onLong && hold}
    />
  )
}
