/*
 * Checks that the models and settings shown come from the computer selected now, by holding back
 * or repeating its config.get answers over a scripted relay.
 */
import { expect, test } from 'vitest'
import { Controller } from '../controller.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'

const models = (name: string) => ({
  providers: [{ id: name, name, models: [`${name}-1`] }],
  defaultProviderId: name,
  defaultModel: `${name}-1`,
})

test.each([
  ['another computer', 'pc'],
  ['none', undefined],
])('the models of a computer that come after the user has gone on to %s change nothing', async (_, next) => {
  const relay = await ScriptedRelay.start()
  const ctl = new Controller(relay.adapters)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'), computer('pc'))
  ctl.selectHost('mac')
  // Taken from the relay but left open; its id lets the answer be sent after the selection has
  // moved on.
  const late = await relay.command('config.get')
  ctl.host = next
  if (next) {
    ctl.selectHost(next)
    await relay.answer('config.get', models('near'))
  }
  const before = [ctl.localModels, ctl.pick]
  await relay.say('mac', { id: late.id, ok: true, result: models('far') })
  expect([ctl.localModels, ctl.pick]).toEqual(before)
  // One entry is the provider of the second computer; with none selected the list must stay empty.
  expect(ctl.localModels).toHaveLength(next ? 1 : 0)
})

test('a selected computer tells its settings each time that it comes into reach', async () => {
  const relay = await ScriptedRelay.start()
  const ctl = new Controller(relay.adapters)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac', { online: false }))
  ctl.selectHost('mac')
  // The computer was out of reach when selected, so its coming online has to prompt the question.
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac')] })
  await relay.answer('config.get', { ...models('near'), reasoningEffort: 'deep' })
  expect([ctl.localModels.length, ctl.reasoningEffort]).toEqual([1, 'deep'])

  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac'), computer('pc')] })
  // The selection outlasts the lost connection: after the reconnect the settings are asked for
  // again, and "fast" replaces "deep".
  relay.socket.cut()
  await relay.clock.advance(1000)
  relay.greet(computer('mac'))
  await relay.answer('config.get', { reasoningEffort: 'fast' })
  expect(ctl.reasoningEffort).toBe('fast')
})
