import styles from './KitPage.module.css'

const reducedMotion = '(prefers-reduced-motion: reduce)'
const matchMedia = window.matchMedia.bind(window)

/** Lets the page behave as if the system asked for reduced motion. */
export function stillMotion(still: boolean) {
  document.documentElement.classList.toggle(styles.still!, still)
  window.matchMedia = (query) => {
    const result = matchMedia(query)
    if (still && query === reducedMotion) Object.defineProperty(result, 'matches', { value: true })
    return result
  }
}
