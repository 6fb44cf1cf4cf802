export const miniAppNetworkLimits = Object.freeze({
  origins: 8,
  requestBytes: 32 * 1024,
  responseBytes: 128 * 1024,
  headerBytes: 8 * 1024,
  headerValueBytes: 4 * 1024,
  urlChars: 2048,
  timeoutMs: 10_000,
  sdkTimeoutMs: 15_000,
})

/** What a mini app may send to its author's server. */
export const miniAppRequestHeaders = [
  'accept',
  'accept-language',
  'content-type',
  'authorization',
  'x-api-key',
  'idempotency-key',
  'x-request-id',
] as const

/** What it gets back. */
export const miniAppResponseHeaders = [
  'content-type',
  'etag',
  'last-modified',
  'cache-control',
  'retry-after',
] as const
