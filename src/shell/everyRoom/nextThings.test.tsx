/*
 * Opens each thing twice, by its own steps and by a detour, and demands that both end up looking
 * the same. The first look is kept once it has settled, the second is polled against it.
 */
import { expect, test } from 'vitest'
import { looks, take } from './testControls.ts'
import { nextThings } from './testNextThings.tsx'
import { here, line, show } from './testShow.tsx'

/** How the screen looks once all has come. */
async function settled() {
  // Done when two looks at least 250 ms apart are equal, not empty and free of loading texts.
  for (let before = ''; ; before = looks().join()) {
    await new Promise((resolve) => setTimeout(resolve, 250))
    await line.rests()
    const isComing = !before || /(加载|读取)\S*中/.test(before)
    if (!isComing && looks().join() === before) return looks()
  }
}

test.each(Object.entries(nextThings))('%s looks like one that is opened afresh', async (_, thing) => {
  line.letGo()
  const seen: string[][] = []
  for (const steps of [thing.steps, thing.detour]) {
    // Some places are remembered.
    localStorage.clear()
    const { unmount } = await show(await thing.open(here))
    await take(steps)
    if (seen[0]) await expect.poll(looks).toEqual(seen[0])
    else seen.push(await settled())
    await unmount()
  }
})

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
