/*
 * Calls the agent's methods the way a phone does and checks both the events and the transcript
 * that remains. The tests cover trust before a session is created, two followers of one waiting
 * turn, and a stop by the phone's own run id. They lean on the scripted answers, so the words in
 * the prompts decide what happens.
 */
import { expect, test } from 'vitest'
import { TestCaller } from '../../assistant/testCaller.ts'

const prompt = { prompt: '看看代码', images: [], runId: 'phone-1', permissionMode: 'bypassPermissions' }
/**
 * `claude.run` compares this folder with the session's own and rejects a different one.
 */
const website = { sessionId: 'native-gallery', cwd: '/Users/demo/projects/website' }

test('a session begins only in a folder that somebody trusts', async () => {
  const caller = new TestCaller()
  const cwd = '/Users/demo/Pictures'
  // A function, because the same request is made twice: once before the folder is trusted and once
  // after.
  const create = () => caller.begin('claude.create', { ...prompt, cwd, ultracode: false })
  expect(await caller.ask('claude.workspace.trust.get', { cwd })).toEqual({ trusted: false })
  await expect(create().result).rejects.toThrow('nobody trusts')

  await caller.ask('claude.workspace.trust.set', { cwd })
  const created = (await create().result) as { id: string }
  expect(created).toMatchObject({ cwd, title: '看看代码' })
  const { messages, resumable } = await caller.ask('claude.sessions.get', { id: created.id })
  expect(resumable).toBe(true)
  expect(messages[0]).toMatchObject({ role: 'user', text: '看看代码' })
  expect(messages.at(-1).text).toContain('src/main.js')
  // Six messages: the prompt, two spoken texts and three tool steps. The session comes first
  // because it changed last.
  expect((await caller.ask('claude.sessions.list'))[0]).toMatchObject({ id: created.id, messageCount: 6 })
})

test('whoever joins a turn hears what it waits for and can answer; a second answer changes nothing', async () => {
  const caller = new TestCaller()
  const own = caller.begin('claude.run', { ...prompt, ...website, prompt: '权限' })
  await expect.poll(() => own.events.at(-1)?.type).toBe('control_request')
  // The late follower is told what happened so far, and the open question is the last of it.
  const other = caller.begin('agent.subscribe', { sessionId: website.sessionId })
  const { runId, request_id: requestId } = other.events.at(-1) as Record<string, string>
  // Events carry the turn's own id even where the phone chose a name.
  expect(runId).not.toBe('phone-1')

  await caller.ask('claude.permission', { runId, requestId, allow: false })
  // The question is settled by now, so this answer is dropped without an error and the denial
  // stands.
  await caller.ask('claude.permission', { runId, requestId, allow: true })
  await Promise.all([own.result, other.result])
  const { messages } = await caller.ask('claude.sessions.get', { id: website.sessionId })
  expect(messages.at(-1).text).toBe('好，那就先不推。')
  expect(own.events).toContainEqual({ type: 'control_answered', request_id: requestId, runId })
})

test('a turn is stopped by the name that the phone gave it, and tells so', async () => {
  const caller = new TestCaller({ speed: 50 })
  const { events, result } = caller.begin('claude.run', { ...prompt, ...website, prompt: '慢慢来' })
  // The init event and the two pieces of the first sentence make three, so the turn is under way
  // when the stop comes.
  await expect.poll(() => events.length).toBeGreaterThan(2)
  await caller.ask('claude.abort', { runId: 'phone-1' })
  // Resolves, since a stopped turn doesn't count as failed.
  await result
  const { messages } = await caller.ask('claude.sessions.get', { id: website.sessionId })
  expect(messages.at(-1)).toMatchObject({ kind: 'interrupted' })
})
