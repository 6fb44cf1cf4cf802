import { isRecord } from '#shared/records.ts'
import { isHttpUrl } from '#shared/text/autolinks.ts'
import { hasControlCharacter } from '#shared/text/controlCharacters.ts'
import { parseUrl } from '#shared/text/links.ts'

/** A server that helps the phone and the computer to find each other. */
interface IceServer {
  urls: string | string[]
  username?: string
  credential?: string
}

/** The network side of an opened session. */
export interface IceOffer {
  iceServers: IceServer[]
  /** The relay that the computer uses: its name or its origin. */
  relayNode: string
  /** Whether the picture can take the way over a relay where there is no direct one. */
  relayAvailable: boolean
}

const mostServers = 8
const mostUrlsOfServer = 4
const mostUrls = 16
const longestText = 256

const iceUrl = /^(stuns?|turns?):([a-z0-9.-]+|\[[0-9a-f:.]+\])(?::(\d{1,5}))?(?:\?transport=(udp|tcp))?$/
const hostLabel = /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/
const identifier = /^[a-z0-9][\w.:-]{0,127}$/i

const isByte = (label: string) => /^(?:0|[1-9]\d{0,2})$/.test(label) && Number(label) <= 255

function isHost(host: string) {
  if (host.startsWith('[')) return parseUrl(`https://${host}`) !== undefined
  const labels = host.split('.')
  if (/^[\d.]+$/.test(host)) return labels.length === 4 && labels.every(isByte)
  return host.length <= 253 && labels.every((label) => hostLabel.test(label))
}

/** The address of a STUN or TURN server in its plainest form; nothing when it is not to be used. */
export function normalizeIceUrl(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > longestText) return
  const match = iceUrl.exec(value.toLowerCase())
  if (!match) return
  const [, scheme = '', host = '', digits, transport] = match
  const port = digits ? Number(digits) : undefined
  if (!isHost(host) || (port !== undefined && !(port >= 1 && port <= 65_535))) return
  if (transport && (scheme.startsWith('stun') || (scheme === 'turns' && transport === 'udp'))) return
  return `${scheme}:${host}${port ? `:${port}` : ''}${transport ? `?transport=${transport}` : ''}`
}

const isOrigin = (value: string) => isHttpUrl(value) && parseUrl(value)?.origin === value

/** A relay's name, or its web address written exactly as its origin. */
export const isRelayNodeRef = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= longestText && (identifier.test(value) || isOrigin(value))

const isSecret = (value: unknown): value is string =>
  typeof value === 'string' && /^\S{1,256}$/.test(value) && !hasControlCharacter(value)

const isTurn = (url: string) => url.startsWith('turn')

function readServer(value: unknown): IceServer | undefined {
  if (!isRecord(value)) return
  const listed: unknown[] = Array.isArray(value.urls) ? value.urls : [value.urls]
  const urls = listed.flatMap((url) => normalizeIceUrl(url) ?? [])
  if (!urls.length || urls.length !== listed.length || urls.length > mostUrlsOfServer) return
  const relays = urls.filter(isTurn).length
  if (relays && relays !== urls.length) return
  const { username, credential } = value
  const clean = { urls: Array.isArray(value.urls) ? urls : urls[0]! }
  if (relays)
    return isSecret(username) && isSecret(credential) ? { ...clean, username, credential } : undefined
  return username === undefined && credential === undefined ? clean : undefined
}

const urlsOf = ({ urls }: IceServer) => (typeof urls === 'string' ? [urls] : urls)

/**
 * What the computer offers for the way between it and the phone; nothing when any part of it is amiss. How long it is
 * good for only the computer can tell, for the two clocks may differ.
 */
export function validateIceOffer(reply: unknown): IceOffer | undefined {
  if (!isRecord(reply)) return
  const { relayNode, relayAvailable, iceServers: listed } = reply
  if (!isRelayNodeRef(relayNode) || typeof relayAvailable !== 'boolean') return
  if (!Array.isArray(listed) || listed.length > mostServers) return
  const iceServers = listed.flatMap((server) => readServer(server) ?? [])
  const urls = iceServers.flatMap(urlsOf)
  if (iceServers.length !== listed.length || urls.length > mostUrls) return
  if (relayAvailable !== urls.some(isTurn)) return
  return { iceServers, relayNode, relayAvailable }
}
