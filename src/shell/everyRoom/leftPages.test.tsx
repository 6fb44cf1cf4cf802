/*
 * Opens pages in a pane that is kept alive, hides them behind another room, and checks that texts,
 * scroll offsets, transforms and focus come back as they were. Each entry of leftPages is drawn
 * within Rooms, led to its state by steps and keys, scrolled, hidden and shown again. showRoom is
 * shared through the module and set whenever Rooms renders, so it works only once show has mounted
 * it.
 */
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { dispatchBack } from '#ui/layers/back.ts'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { button, looks, take } from './testControls.ts'
import { leftPages } from './testLeftPages.tsx'
import { here, show } from './testShow.tsx'

let showRoom: (isShown: boolean) => void

/** A room of the app, and what is in sight instead when another one is. */
function Rooms({ children }: { children: ReactNode }) {
  const [isShown, setIsShown] = useState(true)
  // flushSync puts the change into the DOM before showRoom returns, so the next line of the test
  // can read looks without polling.
  showRoom = (isShown) => flushSync(() => setIsShown(isShown))
  return (
    <>
      <KeepAlivePane active={isShown}>{children}</KeepAlivePane>
      {!isShown && <button type="button">another room</button>}
    </>
  )
}

/** All that is seen, how far it is scrolled, and how large it is. */
const state = () => [
  ...looks(),
  ...[...document.querySelectorAll<HTMLElement>('*')].flatMap(({ scrollTop, style }) =>
    [scrollTop, style.transform].filter(Boolean),
  ),
]

/**
 * Elements without room to scroll stay at 0, which state leaves out.
 */
function scrollDown() {
  for (const element of document.querySelectorAll('*'))
    if (/auto|scroll/.test(getComputedStyle(element).overflowY)) element.scrollTop = 40
}

test.each(Object.entries(leftPages))(
  '%s makes room for another room, and comes back as it was left',
  async (_, { open, steps, keys }) => {
    const draw = await open(here)
    const { unmount } = await show((close) => <Rooms>{draw(close)}</Rooms>)
    await expect.poll(() => looks().join()).not.toContain('正在打开')
    await take(steps)
    if (keys) await userEvent.keyboard(keys)
    scrollDown()
    await here.line.rests()
    const { activeElement } = document
    const before = state()
    showRoom(false)
    expect(looks()).toEqual(['another room'])
    await button('another room').click()
    // The hidden page must not act on keys or on back: false says that nobody took the back, and
    // the later comparison with before would show what the keys had changed.
    await userEvent.keyboard('{Escape}+')
    expect(dispatchBack()).toBe(false)
    showRoom(true)
    await expect.poll(state).toEqual(before)
    // What isn't back yet can't have it.
    expect(document.activeElement?.closest('[role=dialog]')?.contains(activeElement)).toBe(true)
    await unmount()
  },
)

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
