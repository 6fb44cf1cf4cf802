/*
 * Checks whom a conversation offers to call and what a dial then contains, against a test computer
 * whose answer to system.info each test sets. The store does its work while somebody is
 * subscribed, so each setup subscribes and then waits for pending promises to settle before it
 * reads the snapshot. Link changes are played through the computer to see when it is asked again;
 * the cloud case builds its own controller with a list of assistants and a scope.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ConversationBinding, type ConversationPlace } from '../ConversationBinding.ts'
import { said, TestComputer } from '../testComputer.ts'
import { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { ConversationCalls } from './ConversationCalls.ts'

/**
 * Passed as the answer of a computer that takes part in all three kinds of call.
 */
const everything = { codeCalls: 1, assistantCalls: 1, cloudCalls: 1 }

/**
 * Whatever isn't named here goes into the place of the binding, so a case can set another id or
 * world. The record is merged into the transcript's window, which is where the calls look for a
 * colleague.
 */
function open({
  record = {},
  info = everything,
  isColleagues = false,
  ...place
}: Partial<ConversationPlace> & {
  record?: object
  info?: object
  isColleagues?: boolean
} = {}) {
  const computer = new TestComputer()
  computer.answers['system.info'] = () => info
  const ctl = computer.ctl as unknown as MultiNodeController
  const binding = new ConversationBinding(ctl, { id: 's1', host: 'pc', ...place }, memoryKeyValue())
  const transcript = new TranscriptStore('s1')
  const messages = [said('a', '早'), said('b', '早上好', 'assistant')]
  transcript.applyTranscriptWindow({ id: 's1', messages, ...record }, transcript.windows.next())
  const chat = { binding, transcript, cwd: '/home/demo/shop', colleague: { snapshot: () => ({}) } }
  const calls = new ConversationCalls(ctl, chat as never, () => isColleagues)
  // Without this subscription nothing would be asked, and the snapshot would stay at its initial
  // value.
  const stop = calls.subscribe(() => {})
  return { calls, computer, stop }
}

const main = { id: 'workspace-main', world: 'workspace' } as const

// Each row gives the setup and the part of the dial that identifies the peer; undefined means that
// nobody may be offered. The colleague gets an empty info to show that no ability of the computer
// is needed, and the padded names show the trimming: ' 小满 ' becomes '小满', while ' ' becomes '同事'.
test.each<[string, Parameters<typeof open>[0], object | undefined]>([
  ['the coding assistant', {}, { role: 'code', name: '代码助手', title: 'shop' }],
  ['the assistant of the computer', main, { role: 'assistant', world: 'workspace', name: '你的助理' }],
  [
    'a colleague, without asking the computer',
    { record: { colleague: { id: 'mia', name: ' 小满 ', persona: '话少 ' } }, info: {} },
    { name: '小满', persona: '话少' },
  ],
  ['a colleague without a name', { record: { colleague: { id: 'mia', name: ' ' } } }, { name: '同事' }],
  ['nobody on a computer that takes no calls', { info: {} }, undefined],
  ['nobody in the session of a colleague who isn’t known', { record: { colleagueId: 'mia' } }, undefined],
  ['nobody either when only the roster knows whose it is', { isColleagues: true }, undefined],
])('one can call %s', async (_, place, peer) => {
  const { calls } = open(place)
  await settled()
  expect(calls.snapshot()).toEqual({ callee: peer ? expect.any(String) : undefined, isAsking: false })
  // Dialled even where nobody is offered, since dial() has to refuse by itself.
  const dial = await calls.dial('v1', true)
  if (!peer) return expect(dial).toBeUndefined()
  expect(dial).toMatchObject({ host: 'pc', cwd: '/home/demo/shop', voiceId: 'v1', video: true, ...peer })
  expect(dial!.history.map(({ text }) => text)).toEqual(['早', '早上好'])
})

test('a computer is asked again when it is back, and its last answer holds until then', async () => {
  const { calls, computer, stop } = open()
  // Subscribing looks at once, so the question is already under way before any promise settles.
  expect(calls.snapshot().isAsking).toBe(true)
  await settled()
  computer.cutLink()
  // The link is gone, so nothing is being asked, yet the callee from the last answer remains.
  expect(calls.snapshot()).toEqual({ callee: 'code', isAsking: false })
  // The computer changes its mind while it is away. Its return alters the reach, which makes a new
  // question, and only that answer removes the callee.
  computer.answers['system.info'] = () => ({})
  computer.restoreLink()
  await settled()
  expect(calls.snapshot()).toEqual({ callee: undefined, isAsking: false })
  stop()
})

test('a computer that couldn’t be asked takes no calls until it is back', async () => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {})
  const { calls, computer } = open({ info: Promise.reject(new Error('no')) })
  await settled()
  // The cause appears in quotes because it is logged as a JSON string.
  expect(info).toHaveBeenCalledExactlyOnceWith('[code-call] system.info unread host=pc cause="no"')
  expect(calls.snapshot()).toEqual({ callee: undefined, isAsking: false })
  // A changed answer goes unnoticed by itself; going offline and online again is what leads to
  // another question.
  computer.answers['system.info'] = () => everything
  computer.setOnline(false)
  computer.setOnline(true)
  await settled()
  expect(calls.snapshot().callee).toBe('code')
})

/**
 * Serves as the identity of the binding and of the listing alike. Workspace and generation must
 * agree for the list to be consulted.
 */
const cloud = { hostDeviceId: 'cloud-1', workspaceId: 'w', generation: 2 }

// The last column is how often system.info may be asked: not at all when the flags in the list
// suffice, once otherwise.
test.each([
  ['the list of cloud assistants already says so', { cloudCalls: 1, cloudAssistantCalls: 1 }, 0],
  ['it says so itself', {}, 1],
])('an assistant in the cloud is called by its own way: %s', async (_, flags, questions) => {
  const computer = new TestComputer()
  computer.answers['system.info'] = () => everything
  // The scope and the controller inherit from the test computer's controller, so commands through
  // either reach the same computer and are counted there.
  const scope = Object.assign(Object.create(computer.ctl), { boundCloudCurrent: true })
  const ctl = Object.assign(Object.create(computer.ctl), {
    boundCloudCurrent: true,
    cloudAssistTargets: [cloud],
    moduleIdentity: () => cloud,
    moduleHosts: [{ device: 'cloud-1', online: true, cloudGeneration: 2, ...flags }],
    callScope: async () => scope,
  }) as MultiNodeController
  const binding = new ConversationBinding(ctl, { ...main, host: 'cloud-1' }, memoryKeyValue())
  const transcript = new TranscriptStore('workspace-main')
  const chat = { binding, transcript, cwd: '', colleague: { snapshot: () => ({}) } }
  const calls = new ConversationCalls(ctl, chat as never, () => false)
  calls.subscribe(() => {})
  await settled()
  expect(computer.asked('system.info')).toHaveLength(questions)
  expect(await calls.dial('v1', false)).toMatchObject({
    role: 'assistant',
    callHost: scope,
    cloudCalls: true,
  })
})
