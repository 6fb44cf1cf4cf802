import { accepted, type Checked, refused } from '#shared/miniapps/checked.ts'
import { hasControlCharacter } from '#shared/text/controlCharacters.ts'
import { parseUrl } from '#shared/text/links.ts'
import { miniAppNetworkLimits } from './networkLimits.ts'

const address = /^https:\/\/[a-z\d.-]+(?::443)?(?:[/?]|$)/i
const label = /^[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?$/
const hasLetter = /[a-z]/
const privateNames = ['localhost', 'local', 'internal', 'invalid', 'test', 'onion']

/** A name that the public DNS may know, in lower case. */
export function isDnsName(host: string) {
  const labels = host.split('.')
  return host.length <= 253 && labels.length > 1 && labels.every((part) => label.test(part))
}

/**
 * The parsed address, if it may lie on an author's server: over https, at a public name and the usual port, without
 * credentials. It is the parsed host that counts, for "10.0x1f" is an address in a home network.
 */
export function isNetworkOrigin(text: unknown): URL | undefined {
  if (typeof text !== 'string' || text.length > miniAppNetworkLimits.urlChars) return undefined
  if (text !== text.trim() || hasControlCharacter(text) || /[ \\#]/.test(text)) return undefined
  if (!address.test(text)) return undefined
  const url = parseUrl(text)
  if (url?.protocol !== 'https:' || url.port || url.username || url.password) return undefined
  const lastLabel = url.hostname.split('.').at(-1)!
  const isPublic = hasLetter.test(lastLabel) && !privateNames.includes(lastLabel)
  return isPublic && isDnsName(url.hostname) ? url : undefined
}

/** The servers that a manifest names, sorted, as the browser writes their origins. */
export function validateNetworkOrigins(list: unknown): Checked<string[]> {
  if (!Array.isArray(list) || list.length < 1 || list.length > miniAppNetworkLimits.origins)
    return refused('Declare 1–8 exact HTTPS origins for network permission.')
  const origins = new Set<string>()
  for (const text of list) {
    const url = isNetworkOrigin(text)
    if (!url || !/^[^/]+\/\/[^/?]+$/.test(text))
      return refused(
        'Network origins must be HTTPS public DNS origins on port 443, without paths, wildcards, IPs or credentials.',
      )
    if (origins.has(url.origin)) return refused('Duplicate network origin.')
    origins.add(url.origin)
  }
  return accepted([...origins].sort())
}
