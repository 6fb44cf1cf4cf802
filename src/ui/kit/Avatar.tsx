import { type ReactNode, type Ref, useState } from 'react'
import { initialOf } from '#shared/text/graphemes.ts'
import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import { useTheme } from '../theme/themes.ts'
import styles from './Avatar.module.css'
import { avatarColorStyle } from './avatarColorStyle.ts'
import { GivenPicture } from './GivenPicture.tsx'

const firstLetter = (name: string) => initialOf(name).toUpperCase()

interface Props {
  ref?: Ref<HTMLElement>
  name: string
  /** What the colour goes by, where names change: the account. */
  account?: string
  size?: number
  /** People have round faces; AI colleagues, assistants, bots and groups squared ones. */
  squared?: boolean
  picture?: string
  /** An emoji in place of the letter. */
  sign?: string
  /** Another face for when there is no picture, or a broken one. */
  fallback?: ReactNode
}

/** A decoration: the name stands beside it. */
export function Avatar({ ref, name, account = name, size = 48, squared, picture, sign, fallback }: Props) {
  const [theme] = useTheme()
  const [broken, setBroken] = useState<string>()
  const shown = picture !== broken ? picture : undefined
  if (!shown && fallback) return fallback
  const box = { width: size, height: size, fontSize: Math.round(size * 0.42) }
  return (
    <span
      ref={ref}
      className={styles.face}
      data-squared={squared || undefined}
      style={shown ? box : { ...box, ...avatarColorStyle(account, theme) }}
      aria-hidden="true"
    >
      {shown ? (
        <GivenPicture className={styles.picture} src={shown} alt="" onError={() => setBroken(shown)} />
      ) : (
        (sign ?? firstLetter(name))
      )}
    </span>
  )
}

/** The tile of a computer, a bot or a helper; with `online` it has a dot in its corner. */
export const IconFace = ({
  icon,
  size = 48,
  online,
}: {
  icon: IconName
  size?: number
  online?: boolean
}) => (
  <span className={styles.tile} style={{ width: size, height: size }} aria-hidden="true">
    <Icon name={icon} size={Math.round(size * 0.45)} full />
    {online !== undefined && <span className={styles.state} data-online={online || undefined} />}
  </span>
)
