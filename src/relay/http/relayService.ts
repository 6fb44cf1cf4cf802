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

/**
 * Equal for relays that have the same accounts and chats, as all regions of the official one do; nothing for an address
 * that names no relay.
 */
export function relayServiceOf(address: string): string | undefined {
  const plain = plainAddress(address)
  return plain && officialAddresses.has(plain) ? officialService : plain
}

/** Whether two addresses lead to the same accounts and chats. */
export const isSameRelay = (one: string, other: string) =>
  one === other || (relayServiceOf(one) ?? one) === relayServiceOf(other)
