/*
 * Tests the stack of Back handlers by itself, without React: who is asked, in which order, and
 * what taking one off does to the rest. The stack belongs to the module, so each test leaves it
 * empty for the next.
 */
import { expect, test } from 'vitest'
import { dispatchBack, pushBackHandler } from './back.ts'

test('the newest handler that takes the request ends it', () => {
  const asked: string[] = []
  const handler = (name: string, takes: boolean) => () => {
    asked.push(name)
    return takes
  }
  const removers = [handler('page', true), handler('sheet', true), handler('field', false)].map(
    pushBackHandler,
  )

  expect(dispatchBack()).toBe(true)
  expect(asked).toEqual(['field', 'sheet'])

  for (const remove of removers) remove()
  expect(dispatchBack()).toBe(false)
})

// The request walks a copy of the stack. Were the stack itself walked, the entry that goes would
// shift the others and `below` could be passed over.
test('a handler that leaves while it is asked hides none of the others', () => {
  const below = pushBackHandler(() => true)
  const leave = pushBackHandler(() => {
    leave()
    return false
  })
  expect(dispatchBack()).toBe(true)
  below()
})

test('a handler that goes leaves those above it in place', () => {
  const lower = pushBackHandler(() => false)
  const heard: string[] = []
  const upper = pushBackHandler(() => heard.push('upper') > 0)
  lower()
  expect(dispatchBack()).toBe(true)
  expect(heard).toEqual(['upper'])
  upper()
})

test('removing takes out the latest push of that handler, once for each', () => {
  let asked = 0
  const twice = () => {
    asked += 1
    return false
  }
  const first = pushBackHandler(twice)
  const second = pushBackHandler(twice)

  first()
  dispatchBack()
  expect(asked).toBe(1)

  // The second call no longer finds its entry and must change nothing: an unchecked index of -1
  // would make `splice` take off the topmost handler.
  second()
  second()
  expect(dispatchBack()).toBe(false)
  expect(asked).toBe(1)
})
