/*
 * Checks for each kind of writing that a change which met trouble on its way ends up at the relay
 * exactly once after the user tries again. For each trouble, `play` spoils one write, mends the
 * line and lets the user repeat either the same text or a changed one. What the phone claims,
 * shows and keeps in the form is compared with what `there` finds. The tests share one line, but
 * each has a somebody of its own.
 */
import { expect, test } from 'vitest'
import { startSandbox } from '../../../sandbox/server.ts'
import { accountWrites } from './testAccountWrites.ts'
import { chatWrites } from './testChatWrites.ts'
import { type Trouble, testLine } from './testLine.ts'
import { officeWrites } from './testOfficeWrites.ts'
import { ownWrites } from './testWrites.ts'

const line = testLine(startSandbox)

/**
 * `isDone` marks the cases in which the change was made although the answer doesn't say so; there
 * a careless second try would leave it twice. `isFull` concerns the phone's storage and is split
 * off before the rest goes to the line.
 */
const troubles: Record<string, Trouble & { isFull?: boolean }> = {
  'a refusal': { answer: 'refusal' },
  'trouble before the relay': { answer: 'trouble' },
  'trouble behind it': { answer: 'trouble', isDone: true },
  'a broken line': { answer: 'none' },
  'a lost answer': { answer: 'none', isDone: true },
  'an outage': { answer: 'none', isDone: true, isOutage: true },
  'a lost answer on a full phone': { answer: 'none', isDone: true, isFull: true },
}

/** Browsers repeat a request whose line broke, and the relay may refuse to change the same a second time. */
const repetition: Trouble = { answer: 'refusal', isDone: true }

test.each(Object.entries({ ...accountWrites, ...ownWrites, ...chatWrites, ...officeWrites }))(
  '%s that failed is there once when it is tried again, as last chosen',
  async (name, open) => {
    const { shown, there, typed, write } = await open(await line.somebody())
    const count = async (text: string) => (await there()).filter((found) => found === text).length
    let isShown = false
    /** Whoever reads that something wasn't done tries again. */
    const persist = async (text: string, tries = 3): Promise<boolean> => {
      const isDone = await write(text)
      // The next look at the relay would put it right.
      isShown = shown?.().includes(text) === true
      await line.calm()
      return isDone || (tries > 1 && persist(text, tries - 1))
    }
    const wrong: string[] = []
    let number = 10
    const play = async (name: string, { isFull = false, ...trouble }: (typeof troubles)[string]) => {
      for (const isChanged of [false, true]) {
        const note = (text: string) =>
          wrong.push(`${isChanged ? 'changed' : 'the same'} after ${name}: ${text}`)
        line.storage.isFull = isFull
        const first = String(++number)
        const wasMet = line.spoilNextWrite(trouble)
        const isClaimed = await persist(first, 1)
        line.mend()
        if (!wasMet()) note('nothing was sent')
        if (typed && typed() !== (isClaimed ? '' : first)) note(`"${typed()}" stands in the form`)
        if (isClaimed && (await count(first)) !== 1) note('told as done')
        if (isShown && !(await count(first))) note('shown, though it isn’t there')
        // The numbers keep texts apart: the first round uses 11 both times, the changed round
        // starts with 12 and ends with 13, and the next trouble goes on with 14. An unchanged text
        // that was claimed as done isn't written again.
        const last = isChanged ? String(++number) : first
        if ((isChanged || !isClaimed) && !(await persist(last))) note('can’t be done any more')
        const times = await count(last)
        if (times !== 1) note(`there ${times} times`)
        if (shown && !shown().includes(last)) note('not shown')
        // The first text may remain once if it was claimed or really done, because it may then
        // stand as a thing of its own. Otherwise it must be gone, as the user has replaced it.
        if (isChanged && (await count(first)) > Number(isClaimed || trouble.isDone === true))
          note('the first is there as well')
        line.storage.isFull = false
      }
    }
    for (const [name, trouble] of Object.entries(troubles)) await play(name, trouble)
    // What is added isn't refused a second time; a password is, with a status of its own.
    const isReplaced = (await count('11')) === 0 && name !== 'a new password'
    if (isReplaced) await play('a refusal of its repetition', repetition)
    // The notes are gathered and compared at the end, so one failing test lists every trouble that
    // went wrong, not just the first.
    expect(wrong.join('\n')).toBe('')
  },
)
