/*
 * Pins how relay addresses are completed and converted between socket and HTTP form. The first
 * table covers typed text without a scheme, the second the conversions with their trailing
 * slashes, and the last test the socket's query.
 */
import { expect, test } from 'vitest'
import {
  httpToWsUrl,
  relayHttpBase,
  relaySocketBase,
  relaySocketUrl,
  withRelayScheme,
  wsToHttpUrl,
} from './addresses.ts'

test.each([
  ['a bare name is reached securely', 'relay.example.org:8443', 'wss://relay.example.org:8443'],
  ['this machine is not', 'localhost:6868/', 'ws://localhost:6868/'],
  ['nor is the local network', '192.168.1.20', 'ws://192.168.1.20'],
  ['in all its ranges', '172.31.0.1/cn', 'ws://172.31.0.1/cn'],
  ['nor any bare address', '8.8.8.8:6868', 'ws://8.8.8.8:6868'],
  ['a name that begins like a range is a name', '172.example.org', 'wss://172.example.org'],
  ['a given scheme stays as written', ' HTTPS://relay.example.org/ ', 'HTTPS://relay.example.org/'],
])('%s', (_, text, url) => expect(withRelayScheme(text)).toBe(url))

// Upper case matters here: relayHttpBase understands WSS, while wsToHttpUrl returns it unchanged.
// relayHttpBase also completes a bare address before converting it.
test.each([
  [relayHttpBase, 'WSS://relay.example.org//', 'https://relay.example.org'],
  [relayHttpBase, 'localhost:6868', 'http://localhost:6868'],
  [relayHttpBase, 'HTTP://relay.example.org', 'HTTP://relay.example.org'],
  [relaySocketBase, 'https://relay.example.org/', 'wss://relay.example.org'],
  [wsToHttpUrl, 'wss://relay.example.org/', 'https://relay.example.org'],
  [wsToHttpUrl, 'WSS://relay.example.org', 'WSS://relay.example.org'],
  [httpToWsUrl, 'http://relay.example.org/', 'ws://relay.example.org'],
])('%o turns %s into %s', (convert, url, expected) => expect(convert(url)).toBe(expected))

// Put in unescaped, this token would split into token=a and a second parameter b=c; reading the
// query back shows that it arrives in one piece.
test('a token keeps the query of the socket whole', () => {
  const url = new URL(
    relaySocketUrl({ url: 'https://relay.example.org', token: 'a&b=c', deviceId: 'phone 1' }),
  )
  expect(url.origin).toBe('wss://relay.example.org')
  expect([...url.searchParams]).toEqual([
    ['token', 'a&b=c'],
    ['role', 'controller'],
    ['device', 'phone 1'],
  ])
})
