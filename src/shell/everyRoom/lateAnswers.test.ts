/*
 * Runs reads and writes against a sandbox server whose answers can be held back, to see what a
 * late one does. A late read mustn't replace what a newer one shows. A write answered after
 * another person has signed in mustn't send requests or store anything for that person. A write
 * held while its owner opens the form again may land once at most and mustn't disturb the later
 * one.
 */
import { expect, test, vi } from 'vitest'
import { keyValue } from '#platform/keyValue.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { accountWrites } from './testAccountWrites.ts'
import { assistantSights } from './testAssistantWrites.ts'
import { chatWrites } from './testChatWrites.ts'
import { imSights } from './testImSights.ts'
import { testLine } from './testLine.ts'
import { officeWrites } from './testOfficeWrites.ts'
import { sights } from './testSights.ts'
import { workSights } from './testWorkSights.ts'
import { ownWrites } from './testWrites.ts'

const line = testLine(startSandbox)
const stored = () => new Map(keyValue.keys().map((key) => [key, keyValue.get(key)]))

test.each(Object.entries({ ...assistantSights, ...imSights, ...sights, ...workSights }))(
  '%s that comes late changes nothing any more',
  async (_, open) => {
    const { first, second, seen } = await open(await line.somebody('demo'))
    await line.calm()
    await first()
    await line.calm()
    const whatFirstShows = structuredClone(seen())
    await second()
    await line.calm()
    const whatSecondShows = structuredClone(seen())
    // If the two looked alike, the checks below would pass even when the late answer had won.
    expect(whatSecondShows).not.toEqual(whatFirstShows)

    const held = line.hold()
    void first()
    await line.calm()
    // Later requests go through again, while the first stays unanswered until held.answer(), so
    // second is answered before it.
    held.end()
    await second()
    await line.calm()
    expect(seen()).toEqual(whatSecondShows)
    held.answer()
    await line.calm()
    expect(seen()).toEqual(whatSecondShows)
  },
)

test.each(Object.entries({ ...accountWrites, ...ownWrites, ...chatWrites, ...officeWrites }))(
  '%s that is answered after a sign-out asks and keeps nothing in the next one’s name',
  async (_, open) => {
    // After a lost answer many look before they write again.
    for (const writesOnly of [false, true]) {
      const who = await line.somebody()
      const { username } = who.ctl
      const { write } = await open(who)
      line.spoilNextWrite({ answer: 'none', isDone: true })
      await write('10')
      await line.calm()
      const held = line.hold({ writesOnly })
      const { length: before } = line.asked
      // The rejection is caught at once, because the write is awaited only much later and would
      // count as unhandled until then.
      const writing = write('11').catch(() => false)
      // The request has to be under way before the sign-out, or the test would meet a write that
      // never left.
      await vi.waitFor(() => expect(line.asked.length).toBeGreaterThan(before))
      await line.calm()
      held.end()
      await line.signInAnother(who.ctl)
      await line.calm()
      const { length } = line.asked
      const kept = stored()
      held.answer()
      await writing
      await line.calm()
      expect(line.asked.slice(length)).toEqual([])
      const changed = [...stored()].filter(([key, value]) => kept.get(key) !== value)
      // A changed entry is allowed if its key, its new value or its former value contains the name
      // of who signed out.
      expect(changed.filter((row) => ![...row, kept.get(row[0])].join().includes(username))).toEqual([])
    }
  },
)

test.each(Object.entries({ ...accountWrites, ...ownWrites, ...chatWrites, ...officeWrites }))(
  '%s that is answered only after somebody has left, returned and written on is there once, and so are the later words',
  async (_, open) => {
    const who = await line.somebody()
    const first = await open(who)
    const held = line.hold({ writesOnly: true })
    const { length: before } = line.asked
    const earlier = first.write('12')
    await vi.waitFor(() => expect(line.asked.length).toBeGreaterThan(before))
    await line.calm()
    held.end()
    const second = await open(who)
    const later = second.write('13')
    await line.calm()
    held.answer()
    const isEarlierDone = await earlier
    const isLaterDone = await later
    await line.calm()
    const count = async ({ there }: typeof first, text: string) =>
      (await there()).filter((found) => found === text).length
    // Whoever reads that it wasn't done, and doesn't find it, tries again.
    if (!isLaterDone && !(await count(second, '13'))) {
      await second.write('13')
      await line.calm()
    }
    // Faults are gathered so that one failing run names them together. The first text may be
    // missing or there once, but not there at all if its write was told as failed; the later one
    // has to be there exactly once.
    const wrong: string[] = []
    const times = await count(first, '12')
    if (times > 1) wrong.push(`the first is there ${times} times`)
    if (!isEarlierDone && times) wrong.push('the first is told as failed')
    const laterTimes = await count(second, '13')
    if (laterTimes !== 1) wrong.push(`the later one is there ${laterTimes} times`)
    if (second.typed?.()) wrong.push(`"${second.typed()}" stands in the form`)
    if (second.shown && !second.shown().includes('13')) wrong.push(`shown is ${second.shown()}`)
    expect(wrong).toEqual([])
  },
)
