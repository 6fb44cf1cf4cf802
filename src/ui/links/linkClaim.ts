import { withoutInvisible } from '#shared/text/invisible.ts'
import { parseUrl } from '#shared/text/links.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

const address = /(?:https?:\/\/|www\.)[^\s<>"'（）【】《》「」『』，。；：！？、]+/gi
const name = /^[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)*\.\p{L}{2,}(?:[/:?#]\S*)?$/u
/** "package.json" and "Node.js" are no hosts. */
const fileName =
  /\.(?:cpp|css|csv|docx?|go|html?|java|js|json|jsx|log|md|pdf|py|rb|rs|sh|toml|tsx?|txt|xlsx?|ya?ml)$/i

const hostOf = (text: string) => parseUrl(/^https?:/i.test(text) ? text : `https://${text}`)?.host
const withoutWww = (host: string | undefined) => host?.replace(/^www\./, '')
const isOther = (claimed: string, host: string) => withoutWww(hostOf(claimed)) !== withoutWww(host)
const readable = (text: string) => withoutInvisible(text).trim()
const addressesIn = (words: string) => words.match(address) ?? []

/** Whether the text of a link names a place to which the link doesn't lead. */
export function namesOtherHost(text: string, host: string): boolean {
  const words = readable(text)
  const names = words
    .split(/[\s<>"'“”（）()，。；：！？、]+/)
    .map((word) => withoutEnding(word, '.,;:!?'))
    .filter((word) => name.test(word) && !fileName.test(word))
  return [...addressesIn(words), ...names].some((claimed) => isOther(claimed, host))
}

/**
 * What the text of a link says of the place to which it leads: "address" when it is one, or holds that of another host
 * than the link's own, so that the host must stand in its place; "name" when it could be read as another host. Words of
 * somebody who may want to deceive say "name" unless they begin with the host.
 */
export function linkClaim(text: string, host: string, isTrusted = true): 'address' | 'name' | undefined {
  const words = readable(text)
  const addresses = addressesIn(words)
  if (addresses[0] === words || addresses.some((claimed) => isOther(claimed, host))) return 'address'
  const isHonest = isTrusted ? !namesOtherHost(words, host) : beginsWith(words, host)
  return isHonest ? undefined : 'name'
}

function beginsWith(words: string, host: string) {
  const claimed = withoutWww(words.toLowerCase())!
  const own = withoutWww(host)!
  return claimed.startsWith(own) && /^(?:[/?#]|$)/.test(claimed.slice(own.length))
}
