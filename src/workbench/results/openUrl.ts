import { singleUrlOf } from '#shared/text/links.ts'

/** Opens a web address outside the app; a text that is anything else opens nothing. */
export function openUrl(text: string) {
  const url = singleUrlOf(text)
  if (url) window.open(url, '_blank', 'noopener,noreferrer')
}
