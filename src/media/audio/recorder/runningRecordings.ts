/** Missing on pages without a secure connection. */
const locks = globalThis.navigator?.locks as LockManager | undefined

const nameOf = (key: string) => `tovra-recording|${key}`

/** Tells every window of the app that this recording is being made; the answer ends that, as does closing the page. */
export function markRunning(key: string): () => void {
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })
  locks?.request(nameOf(key), () => ended).catch(() => {})
  return end
}

export async function isRunning(key: string): Promise<boolean> {
  const { held = [] } = (await locks?.query()) ?? {}
  return held.some(({ name }) => name === nameOf(key))
}
