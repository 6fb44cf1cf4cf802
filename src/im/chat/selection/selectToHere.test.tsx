/*
 * Checks which row is offered as the end of a range when bars cover part of the scroller. It
 * relies on real layout and scrolling.
 */
import { expect, test } from 'vitest'
import { SelectToHere } from './SelectToHere.ts'

test('a range is offered up to a message that no bar covers', async () => {
  const thread = document.createElement('div')
  thread.style.cssText = 'height: 500px; overflow: auto; scroll-padding: 60px 0 100px'
  for (let seq = 1; seq <= 40; seq++) {
    const row = document.createElement('div')
    row.style.height = '50px'
    Object.assign(row.dataset, { seq, selectable: 'true' })
    thread.append(row)
  }
  document.body.append(thread)
  const offer = new SelectToHere(() => 20)
  const end = offer.follow(thread)
  thread.scrollTop = 400
  await expect.poll(() => offer.snapshot()).toEqual({ seq: 15, floating: false })
  thread.scrollTop = 300
  // The top bar reaches down to 300 + 60 = 360. Row 8 starts at 350 and is partly covered, so row
  // 9, from 400, is offered.
  await expect.poll(() => offer.snapshot()).toEqual({ seq: 9, floating: false })
  end()
  thread.remove()
})
