/*
 * Checks what becomes of a message sent while the link is cut, once the colleague list names
 * either the same computer or another one. A fake clock drives the whole course, from the start to
 * the restored link.
 */
import { expect, test } from 'vitest'
import type { AiColleague } from '#people/roster/colleague.ts'
import { noColleagues, said, TestPhone } from '../testComputer.ts'

const ada = { id: 'ada', name: 'Ada', title: '', sessionId: 's1', createdAt: 0, updatedAt: 0 }

// Each outcome pairs the texts that the computer got with the text left in the draft: either
// 'hello' arrives and the draft is empty, or nothing arrives and 'hello' is back in the draft.
test.each([
  ['is still there', 'pc', [['hello'], '']],
  ['has moved meanwhile', 'mac', [[], 'hello']],
])('what waited for a colleague who %s doesn’t begin a blank conversation', async (_, hostId, outcome) => {
  const phone = new TestPhone()
  const { clock, computer } = phone
  computer.write(said('m1', 'before'))
  let rows: AiColleague[] = [{ ...ada, hostId: 'pc' }]
  // The row names "pc" until a refresh, so a move can't be known when the message is sent.
  const refreshColleagueList = async () => {
    rows = [{ ...ada, hostId }]
  }
  const snapshot = () => ({ ...noColleagues.snapshot(), rows, errored: false })
  const rosterFor = () => ({ ...noColleagues, snapshot, refreshColleagueList })
  const chat = phone.create({}, { rosterFor })
  chat.start()
  await clock.advance(100)
  computer.cutLink()
  chat.draft.write('hello')
  void chat.send()
  await clock.advance(60_000)
  computer.restoreLink()
  await clock.advance(10_000)
  // A text can reach the computer as a delivered message or as the prompt of a run, so both are
  // gathered.
  const heard = [
    ...computer.delivered.map(({ text }) => text),
    ...computer.runs.map(({ params }) => params.prompt),
  ]
  expect([heard, chat.draft.snapshot().text]).toEqual(outcome)
})
