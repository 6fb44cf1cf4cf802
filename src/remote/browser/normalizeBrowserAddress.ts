const longest = 4000
const scheme = /^([a-z][a-z\d+.-]*):/i
/** "localhost:5173/path" looks as if it had a scheme. */
const hostAndPort = /^[^/?#:@]+:\d+(?:[/?#]|$)/
const fourNumbers = /^\d{1,3}(?:\.\d{1,3}){3}$/

function parse(text: string) {
  try {
    const url = new URL(text)
    const isWeb = url.protocol === 'https:' || url.protocol === 'http:'
    return isWeb && url.hostname && !url.username && !url.password ? url : undefined
  } catch {
    return undefined
  }
}

/** The address that somebody means who types this; undefined when it is none. */
export function normalizeBrowserAddress(typed: unknown): string | undefined {
  const text = typeof typed === 'string' ? typed.trim() : ''
  if (!text || text.length > longest || /\s/.test(text)) return undefined
  const given = scheme.exec(text)?.[1]?.toLowerCase()
  const isWhole = given === 'http' || given === 'https'
  if (given && !isWhole && !hostAndPort.test(text)) return undefined
  const url = isWhole ? parse(text) : parseBare(text)
  return url && url.href.length <= longest ? url.href : undefined
}

/** Without a scheme, machines nearby are reached openly and all others securely. */
function parseBare(text: string) {
  const url = parse(`https://${text}`)
  if (!url) return undefined
  const { hostname } = url
  // The parser makes an address of any number: "5173" would lead to 0.0.20.53.
  const isNumeric = fourNumbers.test(hostname)
  if (isNumeric && !fourNumbers.test(text.split(/[/?#:]/)[0]!)) return undefined
  const isNearby = hostname === 'localhost' || hostname.endsWith('.localhost') || hostname.startsWith('[')
  if (isNumeric || isNearby) return parse(`http://${text}`)
  return hostname.includes('.') ? url : undefined
}
