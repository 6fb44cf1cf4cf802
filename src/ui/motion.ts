const reduced = () => globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')

/** Whether the system asks for as little motion as possible. */
export const prefersReducedMotion = () => reduced()?.matches ?? false

export function watchReducedMotion(listener: () => void) {
  const query = reduced()
  query?.addEventListener('change', listener)
  return () => query?.removeEventListener('change', listener)
}

/** The curve of every motion that scripts play; `--ease` for styles. */
export const motionEasing = 'cubic-bezier(0.22, 0.8, 0.26, 1)'
