/*
 * Takes one controller through a whole session against a sandbox relay: a refused password,
 * sign-in, settings, an image upload, a run, a lost link and its return. The steps build on each
 * other and share the connection, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import { startSandbox } from '../../sandbox/server.ts'
import { Controller } from './controller.ts'
import { isLinkDownError } from './errors.ts'
import { testPhone } from './testPhone.ts'

const phone = testPhone(startSandbox)

test('a phone signs in, works with its computer, loses the link and goes on', async () => {
  const account = phone.newAccount()
  const { username } = account
  const ctl = new Controller(phone)
  const restored = () => new Promise<void>((resolve) => ctl.onLinkRestored(resolve))

  expect(await ctl.login(phone.address(), username!, 'wrong', false)).toMatchObject({ status: 401 })
  // Listening starts before signing in; the link could otherwise come up unheard and the wait
  // would not end.
  const online = restored()
  await phone.enter(ctl, account)
  await online
  expect(ctl.hosts.map(({ device }) => device)).toContain('pc-studio')
  ctl.selectHost('pc-studio')
  await vi.waitFor(() => expect(ctl.hostedModels.length).toBeGreaterThan(0))

  const configs: unknown[] = []
  ctl.watchHost('pc-studio', { config: (config) => configs.push(config) })
  // The command is repeated along with the check until the watcher has heard the new setting.
  await vi.waitFor(async () => {
    await ctl.command('config.setReasoningEffort', { reasoningEffort: 'deep' })
    expect(configs).toContainEqual({ reasoningEffort: 'deep' })
  })

  // The bytes wrap at 256, so neighbours differ and a wrong offset shows: the four read from
  // 1,000,000 on are 192, 223, 254 and 29.
  const photo = new Blob([new Uint8Array(1_500_000).map((_, at) => at * 31)])
  const target = { sessionId: 'workspace-main', world: 'workspace' } as const
  const images = [{ blob: photo, mediaType: 'image/png', clientId: 'photo' }]
  const [ref] = await ctl.uploadImages(images, target, { requestId: 'photos-1' })
  const piece = await ctl.readImageAttachment(ref!, target, 1_000_000, 4)
  expect(Buffer.from(piece.dataBase64, 'base64')).toEqual(
    Buffer.from(await photo.slice(1_000_000, 1_000_004).arrayBuffer()),
  )

  const request = (runId: string) => ({ ...target, runId, prompt: 'hello', permissionMode: 'global-auto' })
  const events: unknown[] = []
  await ctl.run(request('run-1'), (event) => events.push(event))
  expect(events.length).toBeGreaterThan(1)

  const back = restored()
  // The sandbox's clock is held from before the cut until the run has failed.
  const goOn = phone.sandbox.world.clock.hold()
  const stop = ctl.onRun(({ runId }) => {
    if (runId === 'run-2') phone.sandbox.control({ action: 'cut', account: username })
  })
  await expect(ctl.run(request('run-2'), () => {})).rejects.toSatisfy(isLinkDownError)
  stop()
  goOn()
  await back
  // A command that is answered proves that the restored link carries traffic again.
  expect(await ctl.command('system.info')).toMatchObject({ homeDir: '/Users/demo' })
})
