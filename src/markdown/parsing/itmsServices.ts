import { hasControlCharacter } from '#shared/text/controlCharacters.ts'
import { parseUrl, signBehindAddress } from '#shared/text/links.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

/** A piece of a text that may hold links by which an iPhone installs an app. */
interface ItmsPiece {
  text: string
  href?: string
  /** Looks like such a link and isn't one: no part of it may be linked. */
  protected?: true
}

const candidates = new RegExp(
  `itms-services://(?:(?!${signBehindAddress.source})[^\\s<>"'\\p{Script=Han}])+`,
  'gu',
)

/** The text when it is a valid link of this kind, else null. */
export function itmsServicesUrl(text: string): string | null {
  const isWritten = /^itms-services:\/\/\?/i.test(text) && !/%(?![\da-f]{2})|\s/i.test(text)
  if (!isWritten || hasControlCharacter(text)) return null
  const url = parseUrl(text)
  if (url?.protocol !== 'itms-services:' || url.host || url.pathname || url.hash) return null
  const query = [...url.searchParams]
  const manifest = url.searchParams.get('url')
  const isDownload = query.length === 2 && url.searchParams.get('action') === 'download-manifest'
  return isDownload && manifest !== null && isManifest(manifest) ? text : null
}

function isManifest(text: string) {
  const url = parseUrl(text)
  return (
    url?.protocol === 'https:' &&
    url.hostname !== '' &&
    !url.username &&
    !url.password &&
    /\.plist$/i.test(url.pathname)
  )
}

export function splitItmsServices(text: string): ItmsPiece[] {
  const pieces: ItmsPiece[] = []
  let end = 0
  for (const { 0: match, index } of text.matchAll(candidates)) {
    const link = withoutEnding(match, '.,!?;:)')
    if (index > end) pieces.push({ text: text.slice(end, index) })
    pieces.push(itmsServicesUrl(link) ? { text: link, href: link } : { text: link, protected: true })
    end = index + link.length
  }
  if (end < text.length || !pieces.length) pieces.push({ text: text.slice(end) })
  return pieces
}
