/*
 * Decides which network calls may leave a mini app and which replies may enter it, by building a
 * new object from checked fields. Both directions share the text and header checks and differ in
 * limits, header lists and permitted fields. The first broken rule ends the check with a refusal,
 * so no half-checked value gets out. BridgeCalls runs the request check before it calls the
 * client.
 */
import { accepted, type Checked, refused, utf8Length } from '#shared/miniapps/checked.ts'
import { hasOnlyKeys, isNumberBetween, isRecord } from '#shared/records.ts'
import { miniAppNetworkLimits, miniAppRequestHeaders, miniAppResponseHeaders } from './networkLimits.ts'
import { isNetworkOrigin, validateNetworkOrigins } from './networkOrigins.ts'

const methods = ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'] as const

/** What a mini app asks of its author's server. */
export interface MiniAppNetworkRequest {
  url: string
  method: (typeof methods)[number]
  headers: Record<string, string>
  body?: string
}

export interface MiniAppNetworkResponse {
  status: number
  headers: Record<string, string>
  body: string
}

/**
 * A string never has more UTF-16 units than UTF-8 bytes, so the cheap length test turns huge text
 * away before its bytes are counted. The byte count still decides: 20,000 letters "é" pass the
 * first test against 32,768, but make 40,000 bytes and fail.
 */
const isShortText = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value.length <= max && utf8Length(value) <= max

function validateNetworkHeaders(
  headers: unknown,
  allowed: readonly string[],
): Checked<Record<string, string>> {
  if (headers === undefined) return accepted({})
  // Duplicates are refused below, so more names than the list holds could never pass.
  if (!isRecord(headers) || Object.keys(headers).length > allowed.length)
    return refused('Invalid network headers.')
  const clean: Record<string, string> = {}
  let size = 0
  for (const [name, value] of Object.entries(headers)) {
    const key = name.toLowerCase()
    const isValue = isShortText(value, miniAppNetworkLimits.headerValueBytes) && /^[ -~]*$/.test(value)
    // Names are compared in lower case, so "Accept" beside "accept" is a duplicate and refuses the
    // whole set; an unlisted name isn't dropped but refused too.
    if (!allowed.includes(key) || key in clean || !isValue)
      return refused('Unsupported, duplicate or invalid network header.')
    // The value is printable ASCII by now, so its length is its size in bytes.
    size += utf8Length(name) + value.length
    if (size > miniAppNetworkLimits.headerBytes) return refused('Network headers exceed 8 KiB.')
    clean[key] = value
  }
  return accepted(clean)
}

const textOrJson = /^(?:text\/[\w!#$&^.+-]+|application\/(?:[\w!#$&^.+-]+\+)?json)$/

/** With the origins that the app's manifest declares, the address must lie at one of them. */
export function validateNetworkRequest(
  request: unknown,
  declaredOrigins?: unknown,
): Checked<MiniAppNetworkRequest> {
  if (!isRecord(request) || !hasOnlyKeys(request, ['url', 'method', 'headers', 'body']))
    return refused('Invalid network request fields.')
  const { method: wanted = 'GET', body } = request
  const url = isNetworkOrigin(request.url)
  if (!url)
    return refused(
      'Network request requires an HTTPS public DNS URL on port 443 without credentials or fragment.',
    )
  // A list that is itself refused has no value and so matches nothing; an empty one is refused
  // too, so it lets no request through. Only `undefined` skips this test.
  if (declaredOrigins !== undefined && !validateNetworkOrigins(declaredOrigins).value?.includes(url.origin))
    return refused('Network origin is not declared by this app.')
  const method = methods.find((known) => known === wanted)
  if (!method) return refused('Unsupported network method.')
  if (body !== undefined && !isShortText(body, miniAppNetworkLimits.requestBytes))
    return refused('Network request body must be UTF-8 text up to 32 KiB.')
  if (body !== undefined && (method === 'GET' || method === 'HEAD'))
    return refused('GET and HEAD cannot contain a request body.')
  const headers = validateNetworkHeaders(request.headers, miniAppRequestHeaders)
  if (!headers.ok) return headers
  const type = headers.value['content-type']
  // Parameters and case don't count: "Application/JSON; charset=utf-8" is tested as
  // "application/json".
  if (type !== undefined && !textOrJson.test(type.split(';')[0]!.trim().toLowerCase()))
    return refused('Only text and JSON request content types are supported.')
  return accepted({
    url: url.href,
    method,
    headers: headers.value,
    ...(body !== undefined && { body }),
  })
}

/**
 * An absent `headers` becomes an empty record, but `body` must be a string even when there is
 * nothing in it.
 */
export function validateNetworkResponse(receipt: unknown): Checked<MiniAppNetworkResponse> {
  if (
    !isRecord(receipt) ||
    !hasOnlyKeys(receipt, ['status', 'headers', 'body']) ||
    !Number.isInteger(receipt.status) ||
    !isNumberBetween(receipt.status, 200, 599)
  )
    return refused('Invalid network response status or fields.')
  const { status, body } = receipt
  if (!isShortText(body, miniAppNetworkLimits.responseBytes))
    return refused('Network response body must be UTF-8 text up to 128 KiB.')
  const headers = validateNetworkHeaders(receipt.headers, miniAppResponseHeaders)
  return headers.ok ? accepted({ status, headers: headers.value, body }) : headers
}
