import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { Connection } from '../link.ts'

const trimSlashes = (url: string) => withoutEnding(url, '/')

/** Addresses that are reached without encryption: this machine, the local network, bare IPv4 addresses. */
const plainHost = /^(localhost$|127\.|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|(\d{1,3}\.){3}\d{1,3}$)/

export function withRelayScheme(url: string) {
  const text = url.trim()
  if (/^[a-z]+:\/\//i.test(text)) return text
  const host = text.split(/[:/]/, 1)[0] ?? ''
  return `${plainHost.test(host) ? 'ws' : 'wss'}://${text}`
}

/** The base of the relay's HTTP API, from any form of its address. */
export const relayHttpBase = (url: string) =>
  trimSlashes(withRelayScheme(url).replace(/^wss:/i, 'https:').replace(/^ws:/i, 'http:'))

/** The base of the relay's WebSocket endpoints, from any form of its address. */
export const relaySocketBase = (url: string) =>
  trimSlashes(
    withRelayScheme(url)
      .replace(/^https:/i, 'wss:')
      .replace(/^http:/i, 'ws:'),
  )

export const wsToHttpUrl = (url: string) =>
  trimSlashes(url.replace(/^wss:/, 'https:').replace(/^ws:/, 'http:'))

export const httpToWsUrl = (url: string) =>
  trimSlashes(url.replace(/^https:/, 'wss:').replace(/^http:/, 'ws:'))

/** Where this device opens its socket in the role of a controller. */
export const relaySocketUrl = ({ url, token, deviceId }: Connection) =>
  `${relaySocketBase(url)}/?token=${encodeURIComponent(token)}&role=controller&device=${encodeURIComponent(deviceId)}`

/** A relay's web address in the one form in which it names what is remembered of that relay. */
export const normalizeRelayUrl = (url: string) => wsToHttpUrl(url.trim())
