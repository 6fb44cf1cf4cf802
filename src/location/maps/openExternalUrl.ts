import { isNativeApp } from '#platform/native.ts'

/** Opens a map: in the shell the system finds the app for it, or the browser. */
export function openExternalUrl(url: string) {
  if (isNativeApp) window.location.href = url
  else window.open(url, '_blank', 'noopener,noreferrer')
}
