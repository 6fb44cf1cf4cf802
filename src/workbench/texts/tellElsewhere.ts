import { clipCodePoints } from '#shared/text/codePoints.ts'
import { showToast } from '#ui/layers/toast.ts'
import { redactUrls } from './redactUrls.ts'

const longestName = 20
const readMs = 4000

/** Tells somebody who has gone on what went wrong, and with what, by its own words. */
export function tellElsewhere(about: string, error: string) {
  const name = clipCodePoints(redactUrls(about).trim(), longestName)
  showToast(name ? `${name}: ${error}` : error, readMs)
}
