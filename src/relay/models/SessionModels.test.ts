/*
 * These tests run a whole Controller against a scripted relay with two computers, 'mac' and 'pc',
 * and check the models shown for sessions, for new sessions and for new work. A test starts a
 * call, lets the relay receive the command and answer or refuse it, and only then awaits the call.
 * The hosted catalogue comes from a replaced fetch that reads a shared variable, so a test changes
 * the catalogue by assigning it and fetching again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { Controller } from '../controller.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'

let relay: ScriptedRelay
let ctl: Controller
let catalogue: object

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  // 'sol' carries a label, a context length and the alias 'sun'; 'terra' has nothing but its id.
  catalogue = { data: [{ id: 'sol', label: 'Sol', context_length: 9000, aliases: ['sun'] }, { id: 'terra' }] }
  ctl = new Controller({
    ...relay.adapters,
    fetch: async (url) =>
      String(url).endsWith('/v1/models') ? Response.json(catalogue) : new Response(null, { status: 404 }),
  })
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'), computer('pc'))
  await relay.clock.advance(0)
  ctl.host = 'mac'
})

const provider = (id: string, ...models: string[]) => ({ id, name: id.toUpperCase(), models })
/**
 * The call has to start before the answer and be awaited after it, since it can't finish until its
 * config.get is answered.
 */
const fetchConfig = async (config: object) => {
  const fetched = ctl.fetchLocalModels()
  await relay.answer('config.get', config)
  await fetched
}

test('a session shows its model with the label of the catalogue', async () => {
  const scope = { sessionId: 's' }
  // The session is stored under the alias; the id 'sol', the label and the length are looked up
  // when it is read.
  ctl.observeSessionModel(scope, { model: 'sun', revision: 1 })
  expect(ctl.getSessionModel(scope)).toEqual({
    providerId: officialProviderId,
    model: 'sol',
    label: 'Sol',
    official: true,
    contextLength: 9000,
  })
  await fetchConfig({ providers: [provider('own', 'm')] })
  ctl.observeSessionModel(scope, { providerId: 'own', model: 'm', revision: 2 })
  // A provider with a single model is labelled by its name alone; with two models the label also
  // names the model, as in 'OWN·m2' further down.
  expect(ctl.getSessionModel(scope)).toEqual({ providerId: 'own', model: 'm', label: 'OWN', official: false })
})

test('a coding session is changed for itself, the assistant for all its conversations', async () => {
  const changed = vi.fn()
  ctl.onSessionModelsChanged(changed)
  const saved = ctl.selectSessionModel(
    { sessionId: 's' },
    { model: 'terra' },
    { createIfMissing: true, cwd: '/p' },
  )
  const sent = await relay.answer('session.setModel', { revision: 5 })
  await saved
  // Comparing the text checks the order of the fields as well as their values. No world is sent,
  // because 'mac' is not a cloud host.
  expect(JSON.stringify(sent.params)).toBe(
    JSON.stringify({
      sessionId: 's',
      createIfMissing: true,
      cwd: '/p',
      providerId: officialProviderId,
      model: 'terra',
    }),
  )
  // Once for the choice and once for the settled save.
  expect(changed).toHaveBeenCalledTimes(2)

  const workspace = { world: 'workspace', sessionId: 'workspace-main' } as const
  const saving = ctl.selectSessionModel(workspace, { providerId: 'own', model: 'm' }, { cwd: '/p' })
  // The working directory given in the options is left out for a workspace, and its revision comes
  // back as modelRevision.
  expect((await relay.answer('workspace.setModel', { modelRevision: 2 })).params).toEqual({
    sessionId: 'workspace-main',
    providerId: 'own',
    model: 'm',
  })
  await saving
  // Workspace conversations share one model, but 'wsphone-1' stays apart from it. The same session
  // id on 'pc' is also another entry than on 'mac'.
  expect(ctl.getSessionModel({ world: 'workspace', sessionId: 'other' })?.model).toBe('m')
  expect(ctl.getSessionModel({ world: 'workspace', sessionId: 'wsphone-1' })).toBeUndefined()
  expect(ctl.getSessionModel({ host: 'pc', sessionId: 's' })).toBeUndefined()
})

test('a choice that waited while the account changed is not sent', async () => {
  const first = ctl.selectSessionModel({ sessionId: 's' }, { model: 'sol' })
  // This choice waits for the first one. It remembers the account it was made under, so when its
  // turn comes it fails before any command is sent.
  const second = ctl
    .selectSessionModel({ sessionId: 's' }, { model: 'terra' })
    .catch((error: Error) => error.message)
  const { id, host } = await relay.command('session.setModel')
  ctl.account = 'account-2'
  await relay.say(host, { id, ok: true, result: {} })
  await first
  expect(await second).toBe('账号已切换，请重新选择模型')
})

test('a read of a session tells its model, unless a choice came in between', async () => {
  // The read is asked for before the choice and answered after it. Its revision 3 equals the saved
  // one, so only the generation from the time of asking keeps 'sol' from replacing 'terra'.
  const read = ctl.command('sessions.get', { id: 's' })
  const { id } = await relay.command('sessions.get')
  const saved = ctl.selectSessionModel({ sessionId: 's' }, { model: 'terra' })
  await relay.answer('session.setModel', { revision: 3 })
  await saved
  await relay.say('mac', { id, ok: true, result: { model: 'sol', revision: 3 } })
  await read
  expect(ctl.getSessionModel({ sessionId: 's' })?.model).toBe('terra')
})

test('the default for new sessions shows while it is saved, and new colleagues wait for it', async () => {
  await relay.say('mac', { id: '__config__', event: { hostedModel: 'sol' } })
  expect(ctl.getDefaultModel()?.label).toBe('Sol')
  const config = ctl.fetchLocalModels()
  const asked = await relay.command('config.get')
  // The configuration was asked for before this choice, so its answer naming 'sol' is out of date
  // when it arrives and must not take the default back.
  const saved = ctl.selectSessionModel({ sessionId: 's' }, { model: 'terra' }, { updateDefault: true })
  expect(ctl.getDefaultModel()?.model).toBe('terra')
  const created = ctl.command('colleagues.create', {}).catch((error: Error) => error.message)
  await relay.say('mac', { id: asked.id, ok: true, result: { hostedModel: 'sol' } })
  await config
  // The new colleague's command is answered only after this save, as it is held back until the
  // default has reached the host.
  await relay.answer('session.setModel', { revision: 1 })
  await saved
  await relay.answer('colleagues.create', 'made')
  expect(await created).toBe('made')
  expect(ctl.getDefaultModel('mac')?.model).toBe('terra')

  const refused = ctl.selectSessionModel({ sessionId: 's' }, { model: 'sol' }, { updateDefault: true })
  // The refusal is checked through the colleague that waits for it; this keeps the choice's own
  // rejection from going unhandled.
  refused.catch(() => {})
  const unborn = ctl.command('colleagues.create', {}).catch((error: Error) => error.message)
  await relay.refuse('session.setModel', 'not allowed')
  expect(await unborn).toBe('not allowed')
  // The refused 'sol' was never set as the default, so the last saved one shows again.
  expect(ctl.getDefaultModel('mac')?.model).toBe('terra')
})

test('waiting without a session means all of this account', async () => {
  const saved = ctl.selectSessionModel({ host: 'pc', sessionId: 's' }, { model: 'sol' })
  const done = vi.fn()
  const waiting = ctl.waitForModelSaves().then(done)
  // No host is named, so this means session 's' on 'mac', which has nothing to save. The wait for
  // the whole account still hangs on the choice made for 'pc'.
  await ctl.waitForModelSaves({ sessionId: 's' })
  expect(done).not.toHaveBeenCalled()
  await relay.answer('session.setModel', {})
  await Promise.all([saved, waiting])
})

test('for new work hosted models go first', async () => {
  const providers = [provider('own', 'm1', 'm2')]
  await fetchConfig({ providers, defaultProviderId: 'own', defaultModel: 'm2' })
  // The host's own default 'm2' is passed over as long as there are hosted models.
  expect(ctl.pick).toMatchObject({ model: 'sol', official: true })
  await fetchConfig({ providers, defaultProviderId: officialProviderId, hostedModel: 'terra' })
  expect(ctl.pick).toMatchObject({ model: 'terra', official: true })

  // With an empty catalogue the host's own models come into play, and its default provider and
  // model decide among them.
  catalogue = { data: [] }
  await ctl.fetchHosted()
  await fetchConfig({ providers, defaultProviderId: 'own', defaultModel: 'm2' })
  expect(ctl.pick).toMatchObject({ model: 'm2', official: false, label: 'OWN·m2' })
  ctl.selectByKey('own::m1')
  // The user's pick survives being checked again, although the host's default is still 'm2'.
  ctl.ensurePick()
  expect(ctl.pick?.model).toBe('m1')
})

test('a picked model is the one for new work until it vanishes', async () => {
  ctl.ensurePick()
  // None of these four changes the pick: the first has no '::', the second is an alias where an
  // exact id is needed, and the last two name models that don't exist here.
  for (const key of ['terra', `${officialProviderId}::sun`, `${officialProviderId}::gone`, 'own::m']) {
    ctl.selectByKey(key, 's')
  }
  expect(ctl.pick?.model).toBe('sol')
  ctl.selectByKey(`${officialProviderId}::terra`)
  // As the host refused it, the pick stays the user's own and outlives the next fetch of the
  // catalogue.
  expect((await relay.refuse('model.set', 'no')).params).toEqual({ model: 'terra' })
  await ctl.fetchHosted()
  expect(ctl.pick?.model).toBe('terra')
  catalogue = { data: [{ id: 'luna' }] }
  await ctl.fetchHosted()
  // 'terra' is gone from the catalogue, so neither the pick nor the request behind it can be met
  // and the default takes over.
  expect(ctl.pick?.model).toBe('luna')
})

test('the session on screen decides, by alias too', () => {
  ctl.applySessionModel(undefined, 'terra')
  expect(ctl.pick?.model).toBe('terra')
  ctl.applySessionModel(officialProviderId, 'sun')
  expect(ctl.pick?.model).toBe('sol')
  ctl.applySessionModel('own', 'm')
  // A model of the host's own can't be met while hosted models exist, so the default hosted one is
  // taken instead.
  expect(ctl.pick?.model).toBe('sol')
})

test('another computer starts without the models of the one before, and its late answer is dropped', async () => {
  await fetchConfig({ providers: [provider('own', 'm')], _hosted: { models: [{ id: 'view' }] } })
  expect([ctl.localModels.length, ctl.hostedModels[0]?.id]).toEqual([1, 'view'])
  void ctl.fetchLocalModels()
  const late = await relay.command('config.get')
  ctl.selectHost('pc')
  // Checked before 'pc' has answered: the list of 'mac', its view of the hosted models and the
  // pick are gone at once, and the account's catalogue is back.
  expect([ctl.localModels, ctl.hostedModels[0]?.id, ctl.pick]).toEqual([[], 'sol', undefined])
  // The answer comes from a host that is no longer selected, so it is dropped.
  await relay.say('mac', { id: late.id, ok: true, result: { providers: [provider('own', 'm')] } })
  expect(ctl.localModels).toEqual([])
  const { host } = await relay.answer('config.get', { providers: [provider('pcs', 'm')] })
  await relay.clock.advance(0)
  expect([host, ctl.localModels[0]?.providerId]).toEqual(['pc', 'pcs'])
})
