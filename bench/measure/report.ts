/** Prints a figure beside its limit; one that is missed fails the run. */
export function report(what: string, value: number, allowed: number) {
  const verdict = value <= allowed ? 'ok' : 'MISSED'
  if (value > allowed) process.exitCode = 1
  console.log(`${what}: ${value.toFixed(1)} (at most ${allowed}) ${verdict}`)
}
