import { isWebBuild } from '#platform/native.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'

/** The relay of a first sign-in: a web page's own host, else the first region. */
export const defaultRelayUrl = (page: Pick<Location, 'protocol' | 'host'> = location) =>
  isWebBuild ? `${page.protocol === 'https:' ? 'wss' : 'ws'}://${page.host}` : (relayNodes[0]?.ws ?? '')
