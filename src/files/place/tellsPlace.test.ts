import { expect, test, vi } from 'vitest'
import { tellsPlace } from './tellsPlace.ts'

const ctl = { httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }) }

test('a file that the line kept from being looked at doesn’t count as one without a place', async () => {
  const relay = vi.fn(async () => Response.json({ error: 'unknown' }, { status: 404 }))
  vi.stubGlobal('fetch', relay)
  relay.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(tellsPlace(ctl, 'photo')).rejects.toThrow('网络错误')
  expect(await tellsPlace(ctl, 'photo')).toBe(false)
})
