/*
 * Draws a small text button that opens the centre's credentials layer for an app, passing just the
 * app's id; the app's name is added to the aria-label, so that equal buttons differ when read
 * aloud.
 */
import { Button } from '#ui/kit/Button.tsx'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppListing } from '../records/listing.ts'
import type { Centre } from './Centre.ts'
import styles from './lists.module.css'

export function CredentialsButton({ centre, app }: { centre: Centre; app: MiniAppListing }) {
  const label = useMiniAppText()('开发者凭据')
  return (
    <span className={styles.credentials}>
      <Button
        kind="text"
        size="small"
        aria-label={`${label} ${app.name}`}
        onClick={() => centre.credentials.open(app.id)}
      >
        {label}
      </Button>
    </span>
  )
}
