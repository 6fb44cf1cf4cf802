/*
 * Sends one message to a started sandbox, hears the reply twice over its stream, then expects
 * malformed messages to be answered with 400 and recorded as faults.
 */
import { expect, test } from 'vitest'
import { startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

test('a reply can be heard from its start at any time, and a message that no app would send is a fault', async () => {
  const sandbox = await startSandbox({ speed: 50 })
  const phone = await TestPhone.connect(sandbox)
  const { id } = (await phone.ask('POST', '/app/chat/sessions', {})).body
  const say = (body: object) => phone.ask('POST', `/app/chat/sessions/${id}/messages`, body)
  await say({ text: '早', model: 'jade-large-3' })
  const listen = async () => {
    const headers = { ...phone.headers, accept: 'text/event-stream' }
    return (await fetch(`${sandbox.url}/cn/app/chat/sessions/${id}/stream?after=0`, { headers })).text()
  }
  // Reading the body as text waits until the stream closes, so this returns only after the run has
  // ended.
  const heard = await listen()
  expect(heard).toContain('"seq":1,')
  expect(heard).toContain('"type":"done"')
  // This line opens after the end and must still bring the same events, replayed by the run.
  expect(await listen()).toBe(heard)
  expect(sandbox.faults()).toEqual([])
  const wrong = [
    { text: ' 早', model: 'jade-large-3' },
    { text: '早', model: 'nobody' },
    { text: '早', model: 'jade-large-3', images: [] },
    { text: '', model: 'jade-large-3' },
  ]
  for (const body of wrong) expect((await say(body)).status).toBe(400)
  // Exactly one fault for each refused message.
  expect(sandbox.faults()).toHaveLength(wrong.length)
  phone.close()
  await sandbox.close()
})
