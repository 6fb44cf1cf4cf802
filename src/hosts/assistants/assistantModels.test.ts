/*
 * Follows AssistantModels through reading, choosing, failing and recovering, mostly with a
 * hand-made computer whose replies and link the tests control. The last test goes through the
 * sandbox server instead, to show that a workspace in the cloud answers the same commands.
 */
import { expect, test, vi } from 'vitest'
import { testReach } from '#relay/hosts/testReach.ts'
import { testPhone } from '#relay/testPhone.ts'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { CloudHosts } from '../cloud/CloudHosts.ts'
import { AssistantModels } from './AssistantModels.ts'

const phones = testPhone(startSandbox)

const large = { providerId: officialProviderId, model: 'large-3', label: 'Large 3' }
const mill = { providerId: 'own', model: 'mill', label: 'Mill' }

/**
 * By default the computer offers a hosted and a local model with an unreadable row between them,
 * and names the local one as current. The config object is handed out as it is, so a test can
 * change it later and the next reading sees that.
 */
function assistant(config: object, models: object = { models: [large, null, mill], current: mill }) {
  const answers: Record<string, object> = { 'workspace.config.get': config, 'workspace.models': models }
  const command = vi.fn(async (method: string) => answers[method])
  const selectSessionModel = vi.fn(async () => {})
  // The alias lets a configuration that says 'large' be matched with the offered 'large-3'.
  const hostedModels = [{ id: 'large-3', label: 'Large 3', aliases: ['large'] }]
  const { ctl: computers, go } = testReach()
  const ctl = { ...computers, command, hostedModels, selectSessionModel }
  // The cast is needed because only the parts of the controller used here exist.
  return { command, go, selectSessionModel, models: new AssistantModels(ctl as never, 'desk') }
}

// Each row holds a title, the configuration and the expected model, of which only the name is
// compared. The empty configuration falls back to the computer's current model, and 'gone' stays
// although nothing offers it.
test.each([
  ['the chosen one', { providerId: 'own', model: 'mill' }, mill],
  ['a hosted one by its other name', { model: 'large' }, large],
  ['without a choice what the computer uses', {}, mill],
  ['one that isn’t offered any more', { providerId: 'own', model: 'gone' }, { model: 'gone' }],
])('%s', async (_, config, { model }) => {
  const { models } = assistant(config)
  await models.refresh()
  expect(models.snapshot().current?.model).toBe(model)
  expect(models.snapshot().offered.map((one) => one.model)).toEqual(['large-3', 'mill'])
})

test('a choice is for the assistant as a whole; one that fails is told to whoever made it', async () => {
  const { models, selectSessionModel } = assistant({})
  // Works without a reading beforehand: a choice doesn't depend on the list.
  await models.choose(mill)
  const scope = { host: 'desk', world: 'workspace', sessionId: 'workspace-main' }
  expect(selectSessionModel).toHaveBeenCalledWith(scope, { providerId: 'own', model: 'mill' })
  selectSessionModel.mockRejectedValueOnce(new Error('没有网络'))
  await expect(models.choose(mill)).rejects.toThrow('没有网络')
})

test('after a lost answer the computer says which one it has', async () => {
  const config = { providerId: 'own', model: 'mill' }
  const { models, selectSessionModel } = assistant(config)
  await models.refresh()
  // The computer takes the choice and only then does the answer get lost, so the error alone says
  // nothing about which model is set.
  selectSessionModel.mockImplementationOnce(async () => {
    Object.assign(config, large)
    throw new Error('电脑端无响应')
  })
  await expect(models.choose(large)).rejects.toThrow('电脑端无响应')
  // The reading after a failed choice isn't awaited by choose, hence the wait.
  await vi.waitFor(() => expect(models.snapshot().current?.model).toBe('large-3'))
})

test('a computer that can’t be asked says why, until it is back or somebody looks again', async () => {
  const { command, go, models } = assistant({})
  const stop = models.subscribe(() => {})
  // Rejects just one of the two commands, which is enough to fail the reading.
  command.mockRejectedValueOnce(new Error('超时'))
  await models.refresh()
  expect(models.snapshot()).toMatchObject({ isLoaded: false, error: '超时' })
  // The link has to go before it can come back, and its return starts the new reading.
  go('no link')
  go('there')
  const isKnown = () => expect(models.snapshot()).toMatchObject({ isLoaded: true, error: '' })
  await vi.waitFor(isKnown)
  command.mockRejectedValueOnce(new Error('超时'))
  await models.refresh()
  stop()
  // This time the link doesn't change: a new listener finding an error is what starts the reading.
  const leave = models.subscribe(() => {})
  await vi.waitFor(isKnown)
  leave()
})

test('an assistant in the cloud tells its models like a computer', async () => {
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  vi.stubGlobal('window', new EventTarget())
  const ctl = await phones.signIn()
  const workspace = () => phones.sandbox.control({ action: 'cloud', account: ctl.username })
  // The workspace takes a while to be ready, and its row is online only then.
  await vi.waitFor(() => expect(workspace()).toMatchObject({ state: 'ready' }))
  const clouds = new CloudHosts(ctl)
  const stop = clouds.start()
  await vi.waitFor(() => expect(clouds.snapshot().hosts).toMatchObject([{ online: true }]))
  // The device of the cloud row is used just like the id of a computer.
  const models = new AssistantModels(ctl, clouds.snapshot().hosts[0]!.device)
  await models.refresh()
  expect(models.snapshot()).toMatchObject({ isLoaded: true, error: '' })
  expect(models.snapshot().offered).not.toEqual([])
  stop()
})
