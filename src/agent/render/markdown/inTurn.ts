const waiting = new Set<() => void>()
let frame = 0

/** Does what can wait, one thing in each frame and the last that came first; the answer takes it back. */
export function inTurn(action: () => void): () => void {
  waiting.add(action)
  if (!frame) frame = requestAnimationFrame(doNext)
  return () => waiting.delete(action)
}

function doNext() {
  const action = [...waiting].at(-1)
  frame = action ? requestAnimationFrame(doNext) : 0
  if (!action) return
  waiting.delete(action)
  action()
}
