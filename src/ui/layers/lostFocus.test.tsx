/*
 * Drives `findLostFocus` with real key presses and clicks, since it follows only a focus that
 * matches `:focus-visible`. One component removes rows and disables a button, the other hides a
 * view that stays in the document. Each installs the listeners in an effect, whose cleanup takes
 * them off again.
 */
import { useEffect, useState } from 'react'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { findLostFocus } from './lostFocus.ts'

/**
 * Set by the refresh button's click; calling it ends the request and enables the button again.
 */
let answer = () => {}

function Requests() {
  const [names, setNames] = useState(['leave', 'travel', 'refund'])
  const [isAsking, setIsAsking] = useState(false)
  useEffect(() => findLostFocus(), [])
  return (
    <section aria-label="requests" tabIndex={-1}>
      <input aria-label="search" />
      <button
        type="button"
        disabled={isAsking}
        onClick={() => {
          setIsAsking(true)
          answer = () => setIsAsking(false)
        }}
      >
        refresh
      </button>
      <ul>
        {names.map((name) => (
          <li key={name}>
            <input aria-label={`note on ${name}`} />
            <button type="button" onClick={() => setNames(names.filter((other) => other !== name))}>
              allow {name}
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}

test('whoever works by keys stays beside what goes, and on a button that rests for a while', async () => {
  const screen = await render(<Requests />)
  const button = (name: string) => screen.getByRole('button', { name })
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('refresh')).toBeDisabled()
  answer()
  await expect.element(button('refresh')).toHaveFocus()
  // From refresh the stops are the note on leave, allow leave, the note on travel and allow
  // travel, so Enter removes the middle row.
  for (let stops = 0; stops < 4; stops++) await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  // The next row is tried before the previous one, and its note field is passed over because only
  // buttons are gone to unasked.
  await expect.element(button('allow refund')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('allow leave')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  // With no rows left the search climbs from the empty list to the button before it.
  await expect.element(button('refresh')).toHaveFocus()
})

test('a pointer that leads away from everything is believed', async () => {
  const screen = await render(<Requests />)
  await userEvent.tab()
  await userEvent.tab()
  const refresh = screen.getByRole('button', { name: 'refresh' })
  await expect.element(refresh).toHaveFocus()
  await userEvent.click(document.body, { position: { x: 300, y: 400 } })
  // The longer text resizes the button, which would set off a resize observer that still watched
  // it; the pointer press has disconnected it.
  refresh.element().textContent = 'refresh everything'
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(document.activeElement).toBe(document.body)
})

function Calendar() {
  const [isOpen, setIsOpen] = useState(false)
  useEffect(() => findLostFocus(), [])
  return (
    <section aria-label="calendar" tabIndex={-1}>
      <div hidden={isOpen}>
        <button type="button" onClick={() => setIsOpen(true)}>
          the first
        </button>
      </div>
      <div hidden={!isOpen}>
        <button type="button">back to the month</button>
      </div>
    </section>
  )
}

test('whoever works by keys isn’t lost with a view that is hidden and not removed', async () => {
  const screen = await render(<Calendar />)
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  // The pressed button is still connected but no longer displayed, so the search goes on to the
  // view beside its own.
  await expect.element(screen.getByRole('button', { name: 'back to the month' })).toHaveFocus()
})
