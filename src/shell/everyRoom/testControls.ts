import { page } from 'vitest/browser'

type Field = HTMLInputElement | HTMLTextAreaElement

const controls =
  'button, select, textarea, input:not([type=hidden]), [contenteditable]:not([contenteditable=false])'

const isField = (element: Element) =>
  element.matches('textarea, input:not([type=radio], [type=checkbox]), [contenteditable]')

/** As assistive technology tells it, nearly. */
function nameOf(element: Element) {
  const labels = element instanceof HTMLInputElement ? [...(element.labels ?? [])] : []
  const name = element.getAttribute('aria-label') || labels.map(({ textContent }) => textContent).join()
  return (name || element.textContent || element.getAttribute('placeholder') || '').trim()
}

const isInSight = (element: Element) => element.getClientRects().length > 0 && !element.closest('[inert]')

const isUsable = (element: Element) =>
  isInSight(element) && !element.matches(':disabled, [aria-disabled=true], [readonly], [aria-readonly=true]')

/** What lies on top, such as a sheet, or else the screen. */
const top = () =>
  [...document.querySelectorAll('[role=dialog], [role=alertdialog]')].findLast(isInSight) ?? document.body

const usable = () => [...top().querySelectorAll(controls)].filter(isUsable)

export const usableFields = () => usable().filter(isField) as Field[]

export const usableNames = () => usable().map((element) => `${isField(element) ? '…' : ''}${nameOf(element)}`)

export const textOf = (field: Field) => ('value' in field ? field.value : (field as HTMLElement).textContent)

/** A press of the button with that name, or a text for the field with it. */
export type Step = string | RegExp | readonly [field: string | RegExp, text: string]

/** The button that lies on top, for what lies beneath may have one of the same name. */
export const button = (name: string | RegExp) => {
  const named = { name, exact: true }
  return page.getByRole('button', named).or(page.getByRole('radio', named)).last()
}

export async function take(steps: readonly Step[]) {
  for (const step of steps)
    if (typeof step === 'string' || step instanceof RegExp) await button(step).click()
    else await page.getByRole('textbox', { name: step[0] }).last().fill(step[1])
}

/** Somebody types on at the end of a field. */
export function typeOn(field: Field, text: string) {
  field.focus()
  if ('value' in field) field.setSelectionRange(field.value.length, field.value.length)
  else document.getSelection()?.selectAllChildren(field)
  document.execCommand('insertText', false, text)
}

/** All that can be told apart on the screen: its texts, what is typed, chosen, open and out of order. */
export const looks = () =>
  [...document.body.querySelectorAll('*')].flatMap((element) => {
    if (!isInSight(element)) return []
    const own = [...element.childNodes].filter((node) => node instanceof Text).map(({ data }) => data.trim())
    const states = [
      'aria-pressed',
      'aria-checked',
      'aria-expanded',
      'aria-current',
      'aria-selected',
      'disabled',
    ]
      .filter((state) => element.hasAttribute(state))
      .map((state) => `${state}=${element.getAttribute(state)}`)
    const typed = element instanceof HTMLInputElement ? [element.value, element.checked ? 'checked' : ''] : []
    return [...own, ...states, ...typed].filter(Boolean).join(' ') || []
  })
