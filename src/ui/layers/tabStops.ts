/*
 * Lists what Tab can reach in a container: a selector gathers candidates, a filter drops those out
 * of reach.
 */
import { isDisplayed } from './isDisplayed.ts'

/**
 * `[tabindex]` takes in -1 too, which the `tabIndex` check drops.
 */
const controls = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled, [type="radio"]:not(:checked))',
  'textarea:not(:disabled)',
  'select:not(:disabled)',
  '[contenteditable]:not([contenteditable="false"])',
  'iframe',
  '[tabindex]',
].join()

/** What the Tab key finds inside. */
export const tabStops = (container: HTMLElement) =>
  [...container.querySelectorAll<HTMLElement>(controls)].filter(
    (element) => element.tabIndex >= 0 && isDisplayed(element) && !element.closest('[inert]'),
  )
