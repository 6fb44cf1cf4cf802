/** Whoever still draws the picture gets the time to take its next one. */
const delayMs = 1500

export function revokeLater(url: string | null | undefined) {
  if (url) setTimeout(() => URL.revokeObjectURL(url), delayMs)
}
