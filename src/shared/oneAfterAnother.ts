/** Runs tasks one at a time in the order of the calls, whatever becomes of those before. */
export function oneAfterAnother() {
  let last: Promise<unknown> = Promise.resolve()
  const settled = () => {}
  return <T>(task: () => Promise<T>): Promise<T> => {
    const next = last.then(task)
    last = next.then(settled, settled)
    return next
  }
}
