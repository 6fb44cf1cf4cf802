/** Lets the page draw what it has, and answer a finger, before anything else is done. Out of sight nothing waits. */
export const nextTask = () =>
  new Promise<void>((resolve) => {
    if (globalThis.document?.hidden) resolve()
    else setTimeout(resolve)
  })
