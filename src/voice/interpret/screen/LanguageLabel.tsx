/*
 * Shows a language's name in the user's language beside a small drawn flag, or beside a globe
 * where no flag is drawn. Both pictures come from the code alone, and the name falls back to the
 * code itself.
 */
import type { ReactNode } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { languageName } from '../languages.ts'
import styles from './LanguageLabel.module.css'

/**
 * Drawn in the flag's own 20 by 14 units, from its top point at 5, 2.6.
 */
const star = 'm5 2.6.75 1.5 1.65.24-1.2 1.16.28 1.64L5 6.37l-1.48.77.28-1.64-1.2-1.16 1.65-.24Z'

/** Drawn, for not every phone has them in its fonts. */
const flags: Record<string, ReactNode> = {
  zh: (
    <>
      <path fill="#d8232a" d="M0 0h20v14H0z" />
      <g fill="#ffd93b">
        <path d={star} />
        <circle cx="9.4" cy="2.6" r=".7" />
        <circle cx="10.6" cy="4.4" r=".7" />
        <circle cx="10.4" cy="6.5" r=".7" />
        <circle cx="8.9" cy="8" r=".7" />
      </g>
    </>
  ),
  en: (
    <>
      <path fill="#fff" d="M0 0h20v14H0z" />
      <path fill="#c8303c" d="M0 0h20v2H0zm0 4h20v2H0zm0 4h20v2H0zm0 4h20v2H0z" />
      <path fill="#33457e" d="M0 0h9v8H0z" />
      <path stroke="#fff" strokeWidth=".9" strokeDasharray=".9 1.2" d="M1.2 2h7M1.2 4h7M1.2 6h7" />
    </>
  ),
  ja: (
    <>
      <path fill="#fff" d="M0 0h20v14H0z" />
      <circle cx="10" cy="7" r="4" fill="#c8102e" />
    </>
  ),
}

export function LanguageLabel({ code }: { code: string }) {
  const locale = useLocale()
  // `hasOwn` keeps a code such as `constructor` from finding what objects inherit. For `de` this
  // is false, so the globe stands beside the name.
  const flag = Object.hasOwn(flags, code) && flags[code]
  return (
    <span className={styles.label}>
      {flag ? (
        <svg className={styles.flag} viewBox="0 0 20 14" aria-hidden="true">
          {flag}
        </svg>
      ) : (
        <Icon name="globe" size={16} />
      )}
      {languageName(code, locale)}
    </span>
  )
}
