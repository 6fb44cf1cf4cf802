/*
 * Gives the short version text for a row, and puts a dot before it when a newer release is known.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { BadgeDot } from '#ui/kit/Badge.tsx'
import { useAppUpdate } from './appUpdateFor.ts'
import styles from './VersionValue.module.css'

/** Which version runs, or which newer one there is. */
export function VersionValue({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const { version, newer } = useAppUpdate(ctl)
  // The dots show while the app's own version isn't known.
  if (!newer) return version ? `v${version}` : '…'
  return (
    <span className={styles.newer}>
      <BadgeDot label={tr('发现新版本')} /> v{newer.version}
    </span>
  )
}
