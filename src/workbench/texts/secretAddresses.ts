import { parseUrl, signBehindAddress } from '#shared/text/links.ts'

const stretches = /https?:\/\/[^\s<>"']+/gi
const starts = /https?:\/\//gi
const chinese = new RegExp(`\\p{Script=Han}|${signBehindAddress.source}`, 'gu')
const secretNames =
  /signature|credential|token|secret|password|api_?key|^(?:sign?|auth_?key|ossaccesskeyid|awsaccesskeyid)$/i

/** Nobody writes more addresses without a space between them; together they are hidden as one. */
const mostInOne = 30

/** A part of a text that would let whoever reads it in. */
interface SecretAddress {
  start: number
  end: number
  /** All that is shown of it. */
  host: string
}

function chineseFrom(text: string, from: number) {
  chinese.lastIndex = from
  return chinese.exec(text)?.index ?? text.length
}

/** Where the last secret of an address begins; nothing when it has none. */
function lastSecretIn(address: string, { password, username }: URL) {
  const [beforeHash = ''] = address.split('#', 1)
  const hasLogin = username !== '' || password !== ''
  let last = hasLogin ? /^[^/\\]*[/\\]+[^/\\?]*@/.exec(beforeHash)?.[0].length : undefined
  let start = address.search(/[?#]/) + 1
  if (start === 0) return last
  // A site's own script reads what stands behind "#", where a question may begin anew.
  for (const pair of address.slice(start).split(/[?#&]/)) {
    const [name = ''] = new URLSearchParams(pair).keys()
    const value = pair.indexOf('=') + 1
    const isHeading = value === 0 && start > beforeHash.length
    if (secretNames.test(name) && !isHeading) last = start + (value || pair.length)
    start += pair.length + 1
  }
  return last
}

/** Chinese goes on right after an address; a link of Markdown ends with its bracket. */
function endOf(address: string, secret: number, isInBrackets: boolean) {
  const end = chineseFrom(address, secret)
  let open = 0
  for (let at = 0; isInBrackets && at < end; at++) {
    if (address[at] === '(') open++
    else if (address[at] === ')' && --open < 0) return Math.max(at, secret)
  }
  return end
}

function secretAt(text: string, start: number, border: number): SecretAddress | undefined {
  const address = text.slice(start, border)
  const url = parseUrl(address) ?? parseUrl(address.slice(0, chineseFrom(address, 0)))
  const secret = url && lastSecretIn(address, url)
  if (secret === undefined) return undefined
  const end = start + endOf(address, secret, text[start - 1] === '(')
  return { start, end, host: parseUrl(text.slice(start, end))?.hostname || url!.hostname }
}

/** One address may stand inside another, or follow it without a space: a secret belongs to the nearest before it. */
function secretsIn(text: string, from: number, to: number): SecretAddress[] {
  const places = [...text.slice(from, to).matchAll(starts)].map(({ index }) => from + index)
  if (places.length > mostInOne) return [{ start: from, end: to, host: '…' }]
  const found: SecretAddress[] = []
  let border = to
  for (const start of places.reverse()) {
    const secret = secretAt(text, start, border)
    if (!secret) continue
    border = start
    // What follows without a word between them is a part of the secret.
    const inner = found[0]?.start === secret.end ? found.shift() : undefined
    found.unshift(inner ? { ...secret, end: inner.end } : secret)
  }
  return found
}

/** The addresses in a text that carry a password or a signature, in its order. */
export const secretAddresses = (text: string): SecretAddress[] =>
  [...text.matchAll(stretches)].flatMap(({ 0: stretch, index }) =>
    secretsIn(text, index, index + stretch.length),
  )
