import { expect, test } from 'vitest'
import { said, TestPhone } from '../testComputer.ts'

const queued = (...texts: string[]) =>
  JSON.stringify(texts.map((text, i) => ({ id: `q${i}`, text, images: [], account: 'demo' })))

test('the queue passes over a message that is being rewritten, until that is done', async () => {
  const phone = new TestPhone()
  const { computer, clock, storage } = phone
  storage.set('tovra.chat.queue.code.pc.s1', queued('first', 'second'))
  const chat = await phone.open()
  const prompts = () => computer.runs.map(({ params }) => params.prompt)
  const finish = async () => {
    const { clientMessageId, prompt } = computer.runs[0]!.params
    computer.write(said(String(clientMessageId), String(prompt)))
    computer.runs[0]?.emit({ type: 'done' })
    computer.runs[0]?.end()
    await clock.advance(10)
  }
  chat.draft.write('now')
  void chat.send()
  await clock.advance(10)
  chat.edits.keep('q0', { text: 'first, but bet' })
  await finish()
  expect(prompts()).toEqual(['second'])
  await finish()
  expect(prompts()).toEqual([])

  await chat.saveQueuedEdit({ id: 'q0', isHost: false, draft: 'first, but better' })
  chat.edits.drop('q0')
  await clock.advance(10)
  expect(prompts()).toEqual(['first, but better'])
})

test('what a stop holds back on the computer can be rewritten, and taken back for good', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  chat.draft.write('and this')
  void chat.send()
  await clock.advance(10)
  const { id } = computer.delivered[0]!
  computer.answers['queue.list'] = () => ({
    items: [{ id, text: 'and this' }],
    drainPaused: true,
    drainVersion: 2,
  })
  computer.answers['queue.updateText'] = () => null
  computer.answers['queue.cancel'] = () => null
  await chat.stop()
  computer.notify('queue')
  await clock.advance(10)
  expect(await chat.saveQueuedEdit({ id, isHost: true, draft: 'and that' })).toBe(true)
  expect(computer.asked('queue.updateText')).toMatchObject([{ id, text: 'and that' }])
  expect(chat.pending.snapshot().items).toMatchObject([{ text: 'and that' }])

  computer.delivered.length = 0
  await chat.cancelHostQueued(id)
  computer.restoreLink()
  await clock.advance(100)
  expect(chat.pending.snapshot().items).toEqual([])
  expect(computer.delivered).toEqual([])
})

test('a message that is rewritten comes back from the computer, which might send it as it was', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  const chat = await phone.open()
  for (const text of ['one', 'two']) {
    chat.draft.write(text)
    void chat.send()
    await clock.advance(10)
  }
  const [one, two] = computer.delivered.map(({ id }) => id)
  computer.answers['queue.cancel'] = () => null
  computer.answers['agent.deliveryStatus'] = ({ id }) => ({ state: id === two ? 'inserted' : 'unknown' })
  for (const id of [one!, two!]) {
    chat.edits.keep(id, { text: 'better' })
    await chat.keepQueuedHere(id)
  }
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ id: one, text: 'one' }])
  expect(chat.pending.snapshot().items).toMatchObject([{ id: two }])
})

test('words that the computer didn’t take stay open in their editor', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.runId = 'r1'
  computer.answers['queue.list'] = () => [{ id: 'h1', text: 'hello' }]
  const chat = await phone.open()
  expect(await chat.saveQueuedEdit({ id: 'h1', isHost: true, draft: 'hi' })).toBe(false)
  expect(chat.notices.snapshot().screen).toBe('电脑端版本过旧，暂不支持编辑排队消息')
})
