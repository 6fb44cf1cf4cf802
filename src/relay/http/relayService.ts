import { Recent } from '#shared/Recent.ts'
import { parseUrl } from '#shared/text/links.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { wsToHttpUrl } from './addresses.ts'
import { relayNodes } from './relayNodes.ts'

const officialService = 'tovra-official-im-v1'

function plainAddress(address: string): string | undefined {
  const url = parseUrl(wsToHttpUrl(address))
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  if (url.username || url.password || url.search || url.hash) return undefined
  return withoutEnding(url.href, '/')
}

const officialAddresses = new Set(relayNodes.map(({ ws }) => plainAddress(ws)))

/** Every answer of the relay leads here: after an outage hundreds come at once. */
const services = new Recent<{ name: string | undefined }>(20)

/**
 * Equal for relays that have the same accounts and chats, as all regions of the official one do; nothing for an address
 * that names no relay.
 */
export function relayServiceOf(address: string): string | undefined {
  const known = services.get(address)
  if (known) return known.name
  const plain = plainAddress(address)
  return services.set(address, { name: plain && officialAddresses.has(plain) ? officialService : plain }).name
}

/** Whether two addresses lead to the same accounts and chats. */
export const isSameRelay = (one: string, other: string) =>
  one === other || (relayServiceOf(one) ?? one) === relayServiceOf(other)
