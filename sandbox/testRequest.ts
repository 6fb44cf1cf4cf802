/** One request to the relay's HTTP API. A body of bytes goes as it is, any other as JSON. */
export async function request(
  url: string,
  method: string,
  path: string,
  body?: object,
  headers: Record<string, string> = {},
) {
  const type = body instanceof Uint8Array ? 'application/octet-stream' : 'application/json'
  const reply = await fetch(`${url}${path}`, {
    method,
    headers: { ...headers, ...(body && { 'content-type': type }) },
    ...(body && { body: body instanceof Uint8Array ? new Uint8Array(body) : JSON.stringify(body) }),
  })
  const isJson = reply.headers.get('content-type')?.startsWith('application/json')
  // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asked for
  return { status: reply.status, headers: reply.headers, body: (isJson ? await reply.json() : reply) as any }
}
