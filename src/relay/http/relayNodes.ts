import { wsToHttpUrl } from './addresses.ts'

export type RelayNodeId = 'cn' | 'intl'

export interface RelayNode {
  id: RelayNodeId
  zh: string
  en: string
  /** The address of the region's socket. */
  ws: string
}

/** A configured address as it stands; a path means a relay on the page's own address. */
export function nodeAddress(configured: string | undefined, fallback: string, page?: Location) {
  if (!configured?.startsWith('/')) return configured || fallback
  return page?.host ? `${page.protocol === 'http:' ? 'ws' : 'wss'}://${page.host}${configured}` : fallback
}

const { VITE_RELAY_CN, VITE_RELAY_INTL } = import.meta.env ?? {}
const page = globalThis.location as Location | undefined

/** The relay's regions. The first is the default, and wins when two are equally fast. */
export const relayNodes: readonly RelayNode[] = [
  {
    id: 'cn',
    zh: '中国大陆',
    en: 'Mainland China',
    ws: nodeAddress(VITE_RELAY_CN, 'wss://cn.relay.invalid:6868', page),
  },
  {
    id: 'intl',
    zh: '中国香港',
    en: 'Hong Kong, China',
    ws: nodeAddress(VITE_RELAY_INTL, 'wss://intl.relay.invalid', page),
  },
]

/** Where programs of the user's own reach the relay's models with an access key. */
export const defaultRelayBase = wsToHttpUrl(relayNodes[0]!.ws)
