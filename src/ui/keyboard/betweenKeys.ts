import { afterFrame } from '../afterFrame.ts'

/** So long after a key somebody is still typing. */
const typingMs = 400

let lastKeyAt = Number.NEGATIVE_INFINITY
/** A key was pressed whose letter isn't on the screen yet. */
let isLetterDue = false
const waiting = new Set<() => void>()

globalThis.document?.addEventListener(
  'input',
  () => {
    lastKeyAt = performance.now()
    isLetterDue = true
    afterFrame(() => {
      isLetterDue = false
    })
    for (const resume of waiting) resume()
  },
  { capture: true, passive: true },
)

/**
 * Does what can wait a little: while somebody types, right after a letter has appeared, when the next key is furthest
 * away; else after the next frame. The answer calls it off.
 */
export function betweenKeys(run: () => void): () => void {
  const rest = lastKeyAt + typingMs - performance.now()
  if (isLetterDue || rest <= 0) return afterFrame(run)
  let cancel = () => {}
  const resume = () => {
    waiting.delete(resume)
    clearTimeout(timer)
    cancel = afterFrame(run)
  }
  const timer = setTimeout(resume, rest)
  waiting.add(resume)
  return () => {
    waiting.delete(resume)
    clearTimeout(timer)
    cancel()
  }
}
