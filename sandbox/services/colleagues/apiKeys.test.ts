/*
 * Follows a colleague's API key through its life on a live sandbox: none at first, then two made
 * in a row, then deleted. Requests to the chat endpoint with each secret show which of them still
 * opens it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => {
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

test('a colleague answers whoever has the newest key', async () => {
  const phone = await TestPhone.connect(sandbox)
  const address = '/app/im/colleague-api-key'
  expect((await phone.ask('GET', `${address}?colleagueId=col-mia`)).body).toMatchObject({ key: null })
  const make = async () => (await phone.ask('POST', address, { colleagueId: 'col-mia' })).body.secret
  // The two awaits run in order, so the second key replaces the first.
  const [old, current] = [await make(), await make()]
  const talk = async (secret: string) => {
    const reply = await fetch(`${sandbox.url}/v1/chat/completions`, {
      method: 'POST',
      headers: { authorization: `Bearer ${secret}`, 'content-type': 'application/json' },
      body: JSON.stringify({ model: 'col-mia', messages: [{ role: 'user', content: '你好' }] }),
    })
    return [reply.status, await reply.json()]
  }
  // The colleague has a single place for a key, so the old secret is refused as if it had never
  // existed.
  expect(await talk(old)).toMatchObject([401, { error: { code: 'invalid_api_key' } }])
  expect(await talk(current)).toMatchObject([200, { choices: [{ message: { content: /小满/ } }] }])
  await phone.ask('DELETE', `${address}?colleagueId=col-mia`)
  // Deleting takes effect with the next request.
  expect(await talk(current)).toMatchObject([401, {}])
})
