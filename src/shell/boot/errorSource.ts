/** Names the place of the app's own script where the value was thrown, or "unknown". */
export function errorSourceLocation(thrown: unknown, page = location.origin): string {
  if (!(thrown instanceof Error)) return 'unknown'
  for (const line of (thrown.stack ?? '').split('\n').slice(1)) {
    const [, address, row, column] =
      /^(https?:\/\/.+):(\d+):(\d+)\)?$/.exec(line.split(/[\s(@]/).at(-1)!) ?? []
    const script = address && ownScript(address, page)
    if (script) return `${script}:${row}:${column}`
  }
  return 'unknown'
}

function ownScript(address: string, page: string) {
  try {
    const { origin, pathname } = new URL(address)
    return origin === page ? /^\/assets\/([\w-]+\.js)$/.exec(pathname)?.[1] : undefined
  } catch {
    return undefined
  }
}
