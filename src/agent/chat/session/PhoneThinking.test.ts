import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { TestPhone } from '../testComputer.ts'

test('thinking is switched for one phone, and back when the computer refuses', async () => {
  const phone = new TestPhone()
  const { answers } = phone.computer
  let reasoningBudget = 0
  answers['phoneControl.config.get'] = () => ({ reasoningBudget })
  answers['phoneControl.config.set'] = ({ patch }) => {
    reasoningBudget = (patch as { reasoningBudget: number }).reasoningBudget
    return { reasoningBudget }
  }
  const { phoneThinking, notices, close } = await phone.open({ id: 'wsphone-1', world: 'workspace' })
  expect(phoneThinking.snapshot().on).toBe(false)
  reasoningBudget = 4096
  phone.computer.notify('sessions', { world: 'workspace', sessionId: 'wsphone-1' })
  await settled()
  expect(phoneThinking.snapshot().on).toBe(true)
  await phoneThinking.set(true)
  expect([phoneThinking.snapshot().on, reasoningBudget]).toEqual([true, 4096])

  answers['phoneControl.config.set'] = () => Promise.reject(new Error('no'))
  const switched = phoneThinking.set(false)
  expect(phoneThinking.snapshot().on).toBe(false)
  await switched
  expect([phoneThinking.snapshot().on, notices.snapshot().screen]).toEqual([true, 'no'])
  close()
})

test('the switch shows what the computer has once it is back after a lost answer', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  let reasoningBudget = 0
  computer.answers['phoneControl.config.get'] = () => ({ reasoningBudget })
  computer.answers['phoneControl.config.set'] = () => {
    reasoningBudget = 4096
    computer.cutLink()
  }
  const { phoneThinking, close } = await phone.open({ id: 'wsphone-1', world: 'workspace' })
  await phoneThinking.set(true)
  expect(phoneThinking.snapshot().on).toBe(false)
  computer.restoreLink()
  await settled()
  expect(phoneThinking.snapshot().on).toBe(true)
  close()
})

test('of two taps in a row the last one counts, whichever is answered first', async () => {
  const phone = new TestPhone()
  const answers: (() => void)[] = []
  phone.computer.answers['phoneControl.config.set'] = ({ patch }) =>
    new Promise((resolve) => answers.push(() => resolve(patch)))
  const { phoneThinking, close } = await phone.open({ id: 'wsphone-1', world: 'workspace' })
  const taps = [phoneThinking.set(true), phoneThinking.set(false)]
  for (const answer of answers.reverse()) answer()
  await Promise.all(taps)
  expect(phoneThinking.snapshot().on).toBe(false)
  close()
})
