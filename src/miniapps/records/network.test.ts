/*
 * Checks the rules for an app's network from the single address up to the relay's authorization:
 * declared servers, requests, receipts and the permission itself. The tables share a few valid
 * values, and most rows of the later ones spoil one thing in them, so that the expected message
 * belongs to that change. Where a value is accepted, the test also fixes the form in which it
 * comes back.
 */
import { expect, test } from 'vitest'
import { validateRuntimeAuthorization } from './authorization.ts'
import { isNetworkOrigin, validateNetworkOrigins } from './networkOrigins.ts'
import { validateNetworkRequest, validateNetworkResponse } from './networkRequest.ts'

test.each([
  ['HTTPS://API.Example.com:443', 'https://api.example.com/'],
  ['https://api.example.com/a?b=1', 'https://api.example.com/a?b=1'],
  [
    'https://api.example.com/?q=你好　世界',
    'https://api.example.com/?q=%E4%BD%A0%E5%A5%BD%E3%80%80%E4%B8%96%E7%95%8C',
  ],
  ['https://api.example.com/?q=a b', undefined],
  ['https://api.example.com/　', undefined],
  ['http://api.example.com', undefined],
  ['https://api.example.com:8443', undefined],
  ['https://me@api.example.com', undefined],
  ['https://api.example.com/#a', undefined],
  ['https://api.example.com\\a', undefined],
  ['https://93.184.216.34', undefined],
  // An address of a home network, in disguise.
  ['https://10.0x1f', undefined],
  ['https://[::1]', undefined],
  ['https://example', undefined],
  ['https://a..example.com', undefined],
  ['https://printer.local', undefined],
  ['https://foo.localhost', undefined],
  [`https://example.com/${'a'.repeat(2048)}`, undefined],
])('an app may ask %s: %s', (text, href) => expect(isNetworkOrigin(text)?.href).toBe(href))

// A row without an error must give the sorted pair that stands in the test below. There the
// capital letter and port 443 disappear, which is also why `B.example.com` counts as a repeat of
// `b.example.com`.
test.each([
  ['are sorted', ['https://b.example.com', 'https://A.example.com:443'], undefined],
  ['have no path', ['https://b.example.com/'], /without paths/],
  ['have no query', ['https://b.example.com?'], /without paths/],
  ['come once, however written', ['https://b.example.com', 'https://B.example.com'], /Duplicate/],
  ['are at least one', [], /Declare 1–8/],
  ['are at most eight', Array.from({ length: 9 }, (_, at) => `https://${at}.example.com`), /Declare 1–8/],
])('declared servers %s', (_, origins, error) => {
  const result = validateNetworkOrigins(origins)
  if (error) expect(result).toMatchObject({ ok: false, error: expect.stringMatching(error) })
  else expect(result.value).toEqual(['https://a.example.com', 'https://b.example.com'])
})

const origins = ['https://api.example.com']
const url = 'https://api.example.com/orders'
const post = { url, method: 'POST' }

// Sizes count bytes, not characters: 11 000 characters of 3 bytes make 33 000, above the 32 768
// allowed. Header names count too: 13 + 4096 for `authorization` and 9 + 4075 for `x-api-key` make
// 8193, one too many, though neither value is longer than 4096.
test.each([
  ['an unknown field', { url, mode: 'no-cors' }, 'Invalid network request fields.'],
  [
    'a server that isn’t declared',
    { url: 'https://other.example.com' },
    'Network origin is not declared by this app.',
  ],
  ['a method in lower case', { url, method: 'get' }, 'Unsupported network method.'],
  [
    'a body that is too long in bytes',
    { ...post, body: '汉'.repeat(11_000) },
    'Network request body must be UTF-8 text up to 32 KiB.',
  ],
  ['a GET with an empty body', { url, body: '' }, 'GET and HEAD cannot contain a request body.'],
  [
    'a header twice',
    { url, headers: { Accept: 'a', accept: 'b' } },
    'Unsupported, duplicate or invalid network header.',
  ],
  ['a cookie', { url, headers: { cookie: 'a' } }, 'Unsupported, duplicate or invalid network header.'],
  [
    'a line break in a header',
    { url, headers: { accept: 'a\nb' } },
    'Unsupported, duplicate or invalid network header.',
  ],
  [
    'headers of 8193 bytes',
    { url, headers: { authorization: 'a'.repeat(4096), 'x-api-key': 'a'.repeat(4096 - 21) } },
    'Network headers exceed 8 KiB.',
  ],
  [
    'a form',
    { ...post, headers: { 'content-type': 'multipart/form-data' } },
    'Only text and JSON request content types are supported.',
  ],
])('a request with %s is refused', (_, request, error) =>
  expect(validateNetworkRequest(request, origins)).toEqual({ ok: false, error }),
)

test('a request goes on as the browser would write it', () => {
  const headers = { 'Content-Type': 'application/vnd.api+json; charset=utf-8' }
  // Exactly 32 KiB, the longest body that passes. The header's name comes back in lower case, its
  // value unchanged.
  const body = 'a'.repeat(32_768)
  expect(validateNetworkRequest({ ...post, headers, body }, origins).value).toEqual({
    ...{ url, method: 'POST', body },
    headers: { 'content-type': 'application/vnd.api+json; charset=utf-8' },
  })
  // Without a method it becomes a GET, and missing headers become an empty record. The address is
  // compared in its normal form, so capitals and port 443 still match the declared server.
  expect(validateNetworkRequest({ url: 'https://API.example.com:443' }, origins).value).toEqual({
    ...{ url: 'https://api.example.com/', method: 'GET', headers: {} },
  })
  // With no declared servers even a well-formed request is refused.
  expect(validateNetworkRequest({ url }, [])).toMatchObject({ ok: false })
})

// The status must be a whole number; 200 and 599 pass, 199 doesn't. The body may be empty but not
// missing, while headers may be left out altogether.
test.each([
  [{ status: 200, headers: { ETag: 'a' }, body: '' }, true],
  [{ status: 599, body: 'a' }, true],
  [{ status: 199, body: '' }, false],
  [{ status: 200.5, body: '' }, false],
  [{ status: 200 }, false],
  [{ status: 200, body: '', headers: { 'set-cookie': 'a' } }, false],
])('a receipt %o is taken: %s', (receipt, ok) => expect(validateNetworkResponse(receipt).ok).toBe(ok))

/**
 * A valid authorization without network, with the longest lifetime allowed: 60 000 ms.
 */
const authorization = {
  ...{ schemaVersion: 1, mode: 'client-direct', appId: 'app', versionId: 'v1', launchId: 'l-1', revision: 1 },
  ...{ permissions: ['storage'], networkOrigins: [], issuedAt: 0, expiresAt: 60_000 },
}
const protection = { protectedHosts: ['relay.example.com'], protectedAddresses: ['10.0.0.1', '::1'] }
/**
 * The network permission needs all of this together: origins, hosts and addresses. `protection`
 * stands apart so that a row can give it without the permission and be refused.
 */
const network = { permissions: ['network'], networkOrigins: origins, ...protection }

test.each([
  ['of a minute', {}, undefined],
  ['of a moment more', { expiresAt: 60_001 }, 'Invalid authorization lifetime.'],
  ['of revision 0', { revision: 0 }, 'Invalid authorization lifetime.'],
  ['of another mode', { mode: 'relay' }, 'Invalid runtime authorization.'],
  ['with a strange id', { launchId: 'a/b' }, 'Invalid authorization scope.'],
  ['with a permission twice', { permissions: ['login', 'login'] }, 'Invalid authorization permissions.'],
  ['that forgets the origins', { networkOrigins: undefined }, 'Unexpected authorization origins.'],
  ['that protects for nothing', protection, 'Unexpected platform protection fields.'],
  ['for the network', network, undefined],
  ['that protects nobody', { ...network, protectedHosts: [] }, 'Invalid platform protection hosts.'],
  [
    'with a leading zero',
    { ...network, protectedAddresses: ['10.0.0.01'] },
    'Invalid platform protection addresses.',
  ],
  [
    'with mixed notation',
    { ...network, protectedAddresses: ['::ffff:1.2.3.4'] },
    'Invalid platform protection addresses.',
  ],
])('an authorization %s', (_, change, error) => {
  // The change is spread last, so it replaces the valid fields, and a key set to `undefined` acts
  // as a missing one.
  const given = { ...authorization, ...change }
  // The unknown field mustn't spoil the reply, nor come back: the value has to equal `given`,
  // which lacks it.
  const result = validateRuntimeAuthorization({ ...given, more: 1 })
  expect(result).toEqual(error ? { ok: false, error } : { ok: true, value: given })
})
