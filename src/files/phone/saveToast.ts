/*
 * Shows one message at a time on the page, with buttons if there are actions, and takes it away
 * after a while. `shown` holds the element together with what stops its timer; `remove` clears
 * both, whether the time is up, a button is clicked or a newer message comes.
 */
import { onceInSight } from '#platform/appLifecycle.ts'
import styles from './saveToast.module.css'

interface ToastAction {
  label: string
  run: () => unknown
}

const shownMs = { withActions: 6000, alone: 2600 }

let shown: { element: HTMLElement; stopTimer: () => void } | undefined

function remove() {
  shown?.stopTimer()
  shown?.element.remove()
  shown = undefined
}

/**
 * Tells where a file went, and what can be done with it. A newer toast takes the place of the last one. Its time begins
 * once the phone is looked at.
 */
export function showSaveToast(
  text: string,
  name?: string,
  actions: readonly ToastAction[] = [],
): HTMLElement {
  remove()
  const toast = element('div', styles.toast!)
  toast.setAttribute('role', 'status')
  // In the page before its words are, since screen readers announce what changes inside a status
  // region.
  document.body.append(toast)
  const words = element('span', styles.words!, text)
  if (name) words.append(element('span', styles.name!, name))
  toast.append(words)
  if (actions.length) toast.append(buttons(actions))
  const stopTimer = onceInSight(() => {
    const timer = setTimeout(remove, actions.length ? shownMs.withActions : shownMs.alone)
    // Without this the timer of a replaced toast would go on and remove the newer one early.
    return () => clearTimeout(timer)
  })
  shown = { element: toast, stopTimer }
  return toast
}

export const showSaveToastText = (text: string) => void showSaveToast(text)

function buttons(actions: readonly ToastAction[]) {
  const row = element('span', styles.actions!)
  for (const { label, run } of actions) {
    const button = element('button', '', label) as HTMLButtonElement
    button.type = 'button'
    button.addEventListener('click', () => {
      // Comes before `run`, which may show a toast of its own that a later removal would take
      // away.
      remove()
      run()
    })
    row.append(button)
  }
  return row
}

function element(tag: string, className: string, text = '') {
  const made = document.createElement(tag)
  made.className = className
  made.textContent = text
  return made
}
