/*
 * Draws the icon of a mail account, as an image for a custom picture and as inline SVG for the
 * rest. The icon it is handed goes through the parser on each render, and one that fails counts as
 * absent. The choice then falls to the hint and the address, which the provider tables turn into a
 * mark and a colour. The tile wraps the same view in two fixed sizes and hides it from screen
 * readers.
 */
import { useTr } from '#i18n/locale.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { type MailAccountIcon, parseMailAccountIcon } from '../records/accountIcon.ts'
import styles from './MailAccountIconView.module.css'
import { mailProviderOf } from './mailProviderOf.ts'
import { type MailProvider, mailProviders } from './providers.ts'

interface MailIconClues {
  icon?: MailAccountIcon | undefined
  providerHint?: string | undefined
  email?: string | undefined
}

interface Props extends MailIconClues {
  size?: number
}

const usualSize = 32
/**
 * Font sizes in units of the 24-wide viewBox for marks of one, two and three letters: "Y!" takes 9
 * and "163" takes 6.8. Longer marks would take the last.
 */
const letterHeights = [11, 9, 6.8]

/** An account's own picture, else the mark of its provider, else an envelope. */
export function MailAccountIconView({ icon, providerHint, email, size = usualSize }: Props) {
  const tr = useTr()
  // The default above covers undefined alone; zero, negative numbers, NaN and Infinity come back
  // to 32 here.
  const side = Number.isFinite(size) && size > 0 ? size : usualSize
  const sound = parseMailAccountIcon(icon)
  if (sound?.kind === 'custom') {
    return (
      <GivenPicture
        className={styles.picture}
        src={sound.dataUrl}
        alt={tr('自定义邮箱图标')}
        width={side}
        height={side}
      />
    )
  }
  // The id of a parsed icon wins over the clues. With "custom" the entry has a label but no mark,
  // so the envelope is drawn under that label.
  const provider = sound?.id ?? mailProviderOf(providerHint, email)
  const { colour, label, mark }: MailProvider = provider ? mailProviders[provider] : { label: '邮箱' }
  return (
    <svg
      className={styles.mark}
      role="img"
      aria-label={tr(label)}
      width={side}
      height={side}
      viewBox="0 0 24 24"
    >
      {!mark ? (
        <g className={styles.envelope}>
          <rect x="3" y="5" width="18" height="14" rx="2" />
          <path d="m4 7 8 6 8-6" />
        </g>
      ) : 'path' in mark ? (
        <path d={mark.path} fill={colour} />
      ) : (
        <text
          x="12"
          y="12.4"
          fill={colour}
          fontSize={letterHeights[Math.min(mark.text.length, letterHeights.length) - 1]}
        >
          {mark.text}
        </text>
      )}
    </svg>
  )
}

/** The icon on a tile that is white in every theme, as the colours of providers need it. */
export const MailAccountTile = ({ small, ...clues }: MailIconClues & { small?: boolean }) => (
  <span className={styles.tile} data-small={small || undefined} aria-hidden="true">
    <MailAccountIconView {...clues} size={small ? 22 : 26} />
  </span>
)
