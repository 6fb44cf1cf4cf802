/*
 * Draws the button for signing in with an outside service: its logo, or a spinner while busy,
 * beside the given label or else the one from providerLabel. The caller owns both flags and
 * decides what a click does.
 */
import { useTr } from '#i18n/locale.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import styles from './ProviderButton.module.css'
import { type Provider, providerLabel } from './signInProviders.ts'

/**
 * Drawn in a box of 24 by 24. ProviderLogo uses the fill as React key, so no two paths of one logo
 * may share a colour.
 */
const marks: Record<Provider, { path: string; fill: string }[]> = {
  apple: [
    {
      fill: 'currentColor',
      path: 'M16.4 12.6c0-2.3 1.9-3.4 2-3.5-1.1-1.6-2.8-1.8-3.4-1.8-1.4-.2-2.8.8-3.5.8s-1.8-.8-3-.8c-1.6 0-3 .9-3.8 2.3-1.6 2.8-.4 7 1.2 9.3.8 1.1 1.7 2.4 2.9 2.3 1.2 0 1.6-.7 3-.7s1.8.7 3 .7 2-1.1 2.8-2.2c.9-1.3 1.2-2.5 1.3-2.6-.1 0-2.5-1-2.5-3.8ZM14.1 5.8c.6-.8 1.1-1.9.9-2.9-.9 0-2 .6-2.7 1.4-.6.7-1.1 1.8-1 2.8 1.1.1 2.1-.5 2.8-1.3Z',
    },
  ],
  google: [
    {
      fill: '#4285f4',
      path: 'M21.6 12.2c0-.7-.1-1.4-.2-2H12v3.9h5.4a4.6 4.6 0 0 1-2 3v2.5h3.2c1.9-1.7 3-4.3 3-7.4Z',
    },
    {
      fill: '#34a853',
      path: 'M12 22c2.7 0 5-.9 6.6-2.4l-3.2-2.5c-.9.6-2 1-3.4 1-2.6 0-4.8-1.8-5.6-4.1H3.1v2.6A10 10 0 0 0 12 22Z',
    },
    { fill: '#fbbc05', path: 'M6.4 13.9a6 6 0 0 1 0-3.8V7.5H3.1a10 10 0 0 0 0 9l3.3-2.6Z' },
    {
      fill: '#ea4335',
      path: 'M12 6c1.5 0 2.8.5 3.8 1.5l2.9-2.9A10 10 0 0 0 3.1 7.5l3.3 2.6C7.2 7.7 9.4 6 12 6Z',
    },
  ],
}

const ProviderLogo = ({ provider }: { provider: Provider }) => (
  <svg width="20" height="20" viewBox="0 0 24 24" aria-hidden="true">
    {marks[provider].map(({ fill, path }) => (
      <path key={fill} fill={fill} d={path} />
    ))}
  </svg>
)

interface Props {
  provider: Provider
  onClick: () => void
  disabled: boolean
  /**
   * Takes precedence over disabled: a busy button stays focusable, loses its click handler and is
   * announced as disabled. QuickLoginPrompt sets both flags for the running provider, and the
   * button then still counts as busy.
   */
  busy: boolean
  label?: string
}

export function ProviderButton({ provider, onClick, disabled, busy, label }: Props) {
  const tr = useTr()
  return (
    <button
      type="button"
      className={styles.button}
      disabled={disabled && !busy}
      aria-busy={busy}
      aria-disabled={busy}
      onClick={busy ? undefined : onClick}
    >
      {busy ? <Spinner size={20} /> : <ProviderLogo provider={provider} />}
      {label ?? tr(providerLabel[provider])}
    </button>
  )
}
