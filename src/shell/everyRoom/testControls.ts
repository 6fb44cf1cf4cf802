import { vi } from 'vitest'
import { page } from 'vitest/browser'

type Field = HTMLInputElement | HTMLTextAreaElement

const controls =
  'button, select, textarea, input:not([type=hidden]), [contenteditable]:not([contenteditable=false])'

const isField = (element: Element) =>
  element.matches('textarea, input:not([type=radio], [type=checkbox]), [contenteditable]')

/** As assistive technology tells it, nearly. */
export function nameOf(element: Element) {
  const labels = element instanceof HTMLInputElement ? [...(element.labels ?? [])] : []
  const name = element.getAttribute('aria-label') || labels.map(({ textContent }) => textContent).join()
  return (name || element.textContent || element.getAttribute('placeholder') || '').trim()
}

const isInSight = (element: Element) =>
  element.getClientRects().length > 0 &&
  getComputedStyle(element).visibility === 'visible' &&
  !element.closest('[inert]')

/** A form that waits stops all taps but those into its texts, which are read-only then. */
const isHeld = (element: Element) => !isField(element) && element.closest('fieldset[aria-busy=true]') !== null

export const isUsable = (element: Element) =>
  isInSight(element) &&
  !isHeld(element) &&
  !element.matches(':disabled, [aria-disabled=true], [readonly], [aria-readonly=true]')

/** Whether something that shows is still being done. What lies out of sight isn't drawn again until it is shown. */
export const isBusy = () => [...document.querySelectorAll('[aria-busy=true]')].some(isInSight)

/** What lies on top, such as a sheet, or else the screen. */
export const top = () =>
  [...document.querySelectorAll('[role=dialog], [role=alertdialog]')].findLast(isInSight) ?? document.body

const usable = () => [...top().querySelectorAll(controls)].filter(isUsable)

export const usableFields = () => usable().filter(isField) as Field[]

export const usableNames = () => usable().map((element) => `${isField(element) ? '…' : ''}${nameOf(element)}`)

export const textOf = (field: Element) => ('value' in field ? String(field.value) : field.textContent)

/** A press of the button with that name, or a text for the field with it. */
export type Step = string | RegExp | readonly [field: string | RegExp, text: string]

const pressed = ['button', 'radio', 'checkbox', 'option', 'menuitem', 'tab'] as const

/** The button that lies on top, for what lies beneath may have one of the same name. */
export const button = (name: string | RegExp) => {
  const named = { name, exact: true }
  const [first, ...others] = pressed.map((role) => page.getByRole(role, named))
  return others.reduce((found, other) => found.or(other), first!).last()
}

const field = (name: string | RegExp) =>
  page.getByRole('textbox', { name }).or(page.getByRole('searchbox', { name })).last()

/** Each step waits for the code that is being fetched for it, which takes a busy machine long. */
export async function take(steps: readonly Step[]) {
  await vi.dynamicImportSettled()
  for (const step of steps) {
    if (typeof step === 'string' || step instanceof RegExp) await button(step).click()
    else await field(step[0]).fill(step[1])
    await vi.dynamicImportSettled()
  }
}

/** Somebody types on at the end of a field. */
export function typeOn(field: Field, text: string) {
  field.focus()
  if ('value' in field) field.setSelectionRange(field.value.length, field.value.length)
  else document.getSelection()?.selectAllChildren(field)
  document.execCommand('insertText', false, text)
}

/** Whether nothing lies over it, be it a sheet or another page. */
function isOnTop(element: Element) {
  const { height, left, top, width } = element.getBoundingClientRect()
  const there = document.elementFromPoint(left + width / 2, top + height / 2)
  return element.contains(there) || there?.contains(element) === true
}

const states = ['pressed', 'checked', 'expanded', 'current', 'selected', 'disabled'].map(
  (name) => `aria-${name}`,
)

/** All that can be told apart on the screen: texts, what is typed, chosen, open and out of order. */
export const looks = () =>
  [...document.body.querySelectorAll('*')].flatMap((element) => {
    const texts = [...element.childNodes].map((node) => (node instanceof Text ? node.data : ''))
    const state = [...states, 'disabled'].map((name) => element.getAttribute(name))
    const typed = element instanceof HTMLInputElement ? [element.value, element.checked] : []
    const look = [...texts, ...state, ...typed].filter(Boolean).join(' ')
    // Minutes go by meanwhile.
    return look.trim() && isOnTop(element) ? [look.replace(/\d\d:\d\d/, '')] : []
  })
