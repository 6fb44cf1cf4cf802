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
    expect(whatSecondShows).not.toEqual(whatFirstShows)

    const held = line.hold()
    void first()
    await line.calm()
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
      const writing = write('11').catch(() => false)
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
      expect(changed.filter((row) => ![...row, kept.get(row[0])].join().includes(username))).toEqual([])
    }
  },
)
