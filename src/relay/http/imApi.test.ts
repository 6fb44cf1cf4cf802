/*
 * Checks the messaging request against a stubbed global fetch: how replies become results, what is
 * sent, and how timeouts, cancellation and lost connections are told. A result carries a status
 * only when the reply counts as the relay's own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { imApi } from './imApi.ts'

const ctl = { httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }) }
const request = vi.fn<typeof fetch>()

beforeEach(() => vi.stubGlobal('fetch', request))
// The mock is shared by the whole file, so its replies and its call count are cleared after each
// test.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  request.mockReset()
})

// Success needs no JSON: an empty body or "OK" gives an empty record. An ordinary refusal keeps
// its code, while the expired file, the missing phone number and the moderation give a text
// without one.
test.each([
  ['{"a":1}', 200, { ok: { a: 1 } }],
  ['', 200, { ok: {} }],
  ['OK', 200, { ok: {} }],
  ['{"error":"No such chat","code":"conv"}', 404, { error: 'No such chat', status: 404, code: 'conv' }],
  ['<html>', 502, { error: 'HTTP 502', status: 502 }],
  ['{"code":"FILE_EXPIRED","error":"x"}', 410, { error: '文件已过期', status: 410 }],
  ['{"code":"phone_binding_required","error":"Bind first"}', 451, { error: 'Bind first', status: 451 }],
  [
    '{"code":"CONTENT_REJECTED","field":"group.title","error":"x"}',
    422,
    { error: '群名称包含不适宜内容，请修改后再试', status: 422, field: 'group.title' },
  ],
])('the reply %s with status %i', async (body, status, result) => {
  request.mockResolvedValue(new Response(body, { status }))
  expect(await imApi(ctl, 'GET', '/app/im/x')).toEqual(result)
})

test.each([
  ['POST', '/app/im/send', {}],
  ['GET', '/app/im/moments', undefined],
])('a page of somebody in between is no answer to %s %s', async (method, path, body) => {
  // The line break in front shows that leading white space doesn't hide a page.
  request.mockResolvedValue(new Response('\n<!doctype html>'))
  expect(await imApi(ctl, method, path, body)).toEqual({ error: '网络错误: HTTP 200 (not JSON)' })
})

test('a body is sent as JSON, and none without one', async () => {
  // A new Response for each call, since a body can be read just once.
  request.mockImplementation(async () => new Response('{}'))
  await imApi(ctl, 'POST', '/app/im/x', { a: 1 })
  await imApi(ctl, 'POST', '/app/im/x')
  expect(request.mock.calls.map(([url, { headers, body } = {}]) => [url, headers, body])).toEqual([
    [
      'https://relay.example.org/app/im/x',
      { authorization: 'Bearer token', 'content-type': 'application/json' },
      '{"a":1}',
    ],
    ['https://relay.example.org/app/im/x', { authorization: 'Bearer token' }, undefined],
  ])
})

test('what goes wrong on the way is told without a status', async () => {
  vi.useFakeTimers()
  request.mockImplementation(
    (_, options) =>
      new Promise((_, reject) => {
        // Like the real fetch, this one ends with the signal's reason once it is aborted.
        const { signal } = options!
        signal!.addEventListener('abort', () => reject(signal!.reason))
      }),
  )
  const late = imApi(ctl, 'GET', '/x', undefined, 500)
  await vi.advanceTimersByTimeAsync(500)
  expect(await late).toEqual({ error: '网络错误: 请求超时' })

  const cancellation = new AbortController()
  const cancelled = imApi(ctl, 'GET', '/x', undefined, 500, cancellation.signal)
  // Aborted while the request is under way; the next call gets a signal that is already aborted.
  cancellation.abort()
  expect(await cancelled).toEqual({ error: '已取消' })
  expect(await imApi(ctl, 'GET', '/x', undefined, 500, cancellation.signal)).toEqual({ error: '已取消' })

  request.mockRejectedValue(new TypeError('offline'))
  expect(await imApi(ctl, 'GET', '/x')).toEqual({ error: '网络错误: offline' })
  expect(await imApi({ httpAuth: () => null }, 'GET', '/x')).toEqual({ error: '请先登录' })
  // The timed-out, the cancelled and the offline request. The call with an aborted signal and the
  // one without a sign-in never reach fetch.
  expect(request).toHaveBeenCalledTimes(3)
})
