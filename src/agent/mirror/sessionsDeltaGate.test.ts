/*
 * Checks when the gate answers from what the controller already knows and when it has to send a
 * question. A fake command records the questions, so the tests can count them as well as compare
 * the answers.
 */
import { expect, test, vi } from 'vitest'
import { testReach } from '#relay/hosts/testReach.ts'
import { sessionsDeltaGate } from './sessionsDeltaGate.ts'

type Gate = Parameters<typeof sessionsDeltaGate>[0]

const row = (device: string, version?: string) => ({ device, name: device, online: true, version })

/**
 * Answers are remembered in a map of the module that outlives a single test. Its keys hold the
 * account, so each test uses an account of its own.
 */
function phone(account: string, answer: () => Promise<unknown>, more: object = {}) {
  const command = vi.fn(answer)
  const hosts = [row('old', '3.0.5'), row('new', '3.0.6'), row('nameless')]
  const link = testReach(account).ctl
  const ctl = { ...link, command, hosts, moduleHosts: [], boundCloudCurrent: false, ...more }
  return { command, ctl: ctl as unknown as Gate }
}

// Without a host the answer is no, and version 3.0.6 is enough for a yes. Both calls for the old
// computer start before the reply is there, so they share one command.
test('a newer computer isn’t asked, an older one once by all who want to know', async () => {
  const { command, ctl } = phone('ann', async () => ({ sessionsDelta: 1 }))
  expect(await sessionsDeltaGate(ctl, undefined)).toBe(false)
  expect(await sessionsDeltaGate(ctl, 'new')).toBe(true)
  expect(command).not.toHaveBeenCalled()
  expect(await Promise.all([sessionsDeltaGate(ctl, 'old'), sessionsDeltaGate(ctl, 'old')])).toEqual([
    true,
    true,
  ])
  expect(command.mock.calls).toEqual([['system.info', { probe: 'sessions.delta' }, 8000, 'old']])
})

// The first call fails and is forgotten, so the second asks again. Its reply lacks the flag, but
// it is an answer and is kept, so the third call sends nothing: two commands for three calls.
test('a question that failed means no, and is asked again the next time', async () => {
  const { command, ctl } = phone('bea', async () => ({}))
  command.mockRejectedValueOnce(new Error('offline'))
  expect(await sessionsDeltaGate(ctl, 'nameless')).toBe(false)
  expect(await sessionsDeltaGate(ctl, 'nameless')).toBe(false)
  expect(await sessionsDeltaGate(ctl, 'nameless')).toBe(false)
  expect(command).toHaveBeenCalledTimes(2)
})

// Flags of the row settle the code world without a command. For the workspace they don't count:
// the first controller says no because its cloud isn't current, and the second asks although its
// row has the flag at 0.
test('an assistant in the cloud tells it by its flags, its workspace only while it is the one connected', async () => {
  const cloud = { device: 'cloud-1', online: true, cloudCode: 1, sessionsDelta: 1 }
  const boundCloud = { hostDeviceId: 'cloud-1', workspaceId: 'w', generation: 2 }
  const answer = async () => ({ cloudWorkspaceSessionsDelta: 1 })
  const flagged = phone('cai', answer, { moduleHosts: [cloud], boundCloud })
  expect(await sessionsDeltaGate(flagged.ctl, 'cloud-1')).toBe(true)
  expect(await sessionsDeltaGate(flagged.ctl, 'cloud-1', 'workspace')).toBe(false)
  const plain = phone('cai', answer, {
    moduleHosts: [{ ...cloud, sessionsDelta: 0 }],
    boundCloud,
    boundCloudCurrent: true,
  })
  expect(await sessionsDeltaGate(plain.ctl, 'cloud-1')).toBe(false)
  expect([flagged.command, plain.command].flatMap(({ mock }) => mock.calls)).toEqual([])
  expect(await sessionsDeltaGate(plain.ctl, 'cloud-1', 'workspace')).toBe(true)
  const params = { probe: 'sessions.delta', world: 'workspace' }
  expect(plain.command.mock.calls).toEqual([['system.info', params, 8000, 'cloud-1']])
})
