/** Runs something once what has just changed is on the screen; out of sight nothing waits. The answer calls it off. */
export function afterFrame(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let frame = 0
  const follow = () => {
    timer = setTimeout(run)
  }
  if (document.hidden) follow()
  else frame = requestAnimationFrame(follow)
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}
