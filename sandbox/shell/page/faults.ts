import { ShapeError } from '../../core/shape.ts'

/** What no phone would put up with is a fault of the app, like a wrong request to the relay. */
export function noteFault(where: string, error: unknown) {
  const what = error instanceof ShapeError ? error.message : String(error)
  console.error(`${where}: ${what}`)
  void fetch('/sandbox/shell/faults', { method: 'POST', body: JSON.stringify({ where, what }) })
}
