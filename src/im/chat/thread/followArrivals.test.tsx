import { expect, test } from 'vitest'
import type { ImMessage } from '#shared/im/messages.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { followArrivals } from './followArrivals.ts'
import { ThreadWindow } from './ThreadWindow.ts'

const upTo = (last: number) =>
  Array.from({ length: last }, (_, at) => ({ seq: at + 1, id: `m${at + 1}`, sender: 'lin' }) as ImMessage)

test('nothing moves away from under a finger, neither by a new message nor by old ones that are left out', async () => {
  let rows = upTo(58)
  let scrolled = 0
  const position = new ThreadPosition(() => performance.now())
  const sizes = { scrollTop: 600, scrollHeight: 1000, clientHeight: 400 }
  position.attach({ ...sizes, scrollTo: () => scrolled++ })
  const drawn = new ThreadWindow(14)
  drawn.widen(rows)
  drawn.widen(rows)
  const visit = {
    isOpen: () => true,
    messaging: { signIn: { me: 'ann' } },
    position,
    scroller: { current: null },
    window: drawn,
    thread: { snapshot: () => ({ rows }) },
  }
  const { arrived, end } = followArrivals(visit as unknown as ChatVisit)
  const arrive = (last: number) => {
    rows = upTo(last)
    arrived(rows)
  }
  await new Promise((resolve) => setTimeout(resolve, 510))
  arrive(59)
  position.touchStarted()
  scrolled = 0
  arrive(70)
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect([scrolled, drawn.startIn(rows)]).toEqual([0, 0])
  position.touchEnded()
  arrive(80)
  expect(drawn.startIn(rows)).toBe(30)
  end()
})
