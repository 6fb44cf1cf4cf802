/*
 * Walks one signed-in controller through a whole session against the sandbox: account data first,
 * then the models, permissions and project folders of a chosen computer. The steps share one
 * controller and build on each other, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import { startSandbox } from '../../sandbox/server.ts'
import { Controller } from './controller.ts'
import { fetchLoginConfig } from './http/loginConfig.ts'
import { accountRequest } from './http/requests.ts'
import { testPhone } from './testPhone.ts'

/**
 * Called at the top level because it registers the hooks that start the sandbox, close the phones
 * and stop the sandbox.
 */
const phone = testPhone(startSandbox)

test('a phone reads what the account has and sets its computer up', async () => {
  expect(await fetchLoginConfig(phone.address())).toMatchObject({ source: 'server', hintsAccepted: true })
  // `phone` serves as the adapters: its `WebSocket` leads relay addresses to the sandbox.
  const ctl = new Controller(phone)
  await phone.enter(ctl, phone.newAccount())
  // Being online doesn't mean that the models have arrived, hence the wait.
  await vi.waitFor(() => expect(ctl.hostedModels.length).toBeGreaterThan(2))
  expect(ctl.balance).toBeGreaterThan(0)
  expect(ctl.hostedModels[0]?.offering).toBeDefined()
  expect(await accountRequest(ctl, 'GET', '/account/me', undefined, { hints: true })).toMatchObject({
    ok: true,
  })
  expect(await ctl.fetchUsage({ daily: true })).toMatchObject({ today: { credits: expect.any(Number) } })
  expect(await ctl.checkAppUpdate()).toHaveProperty('version')
  expect(await ctl.fetchAppVersions()).toHaveProperty('mac')
  expect(await ctl.listSpeechVoices()).not.toEqual([])
  expect(await ctl.synthesizeSpeech('你好')).toMatch(/^blob:|^data:audio/)

  ctl.selectHost('pc-studio')
  await vi.waitFor(() => expect(ctl.localModels.length).toBeGreaterThan(0))
  const scope = { sessionId: 'journey' }
  const [first, second] = ctl.hostedModels
  // Both choices start without waiting for each other. The later one must show at once and still
  // stand when both have settled, whichever answer comes last.
  const choices = [first!, second!].map(({ id }) =>
    ctl.selectSessionModel(scope, { model: id }, { createIfMissing: true }),
  )
  expect(ctl.getSessionModel(scope)?.label).toBe(second!.label)
  await Promise.all(choices)
  expect(ctl.getSessionModel(scope)?.label).toBe(second!.label)
  expect(await ctl.setPermissionMode()).toEqual({ status: 'applied', mode: 'global-auto' })
  expect(await ctl.setChatModel(first!.id)).toBe(true)

  const folders = [{ id: 'a', path: '/Users/demo' }]
  // Nothing is stored yet, so the save expects revision 0 and the saved workspace gets revision 1.
  const save = { ...scope, requestId: 'save-1', expectedRevision: 0, folders, create: { cwd: '/Users/demo' } }
  expect(await ctl.loadProjectWorkspace(scope)).toBeNull()
  await ctl.saveProjectWorkspace(scope, save)
  expect(ctl.projectWorkspaceState(scope)).toMatchObject({
    phase: 'saved',
    snapshot: { workspace: { revision: 1, folders } },
  })
})
