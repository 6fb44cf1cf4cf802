import { parseJson } from '#shared/json.ts'

/** By which the phone knows a notebook: that of an account at one region of the relay. */
export const notebookScope = (account: string, relay: string) => JSON.stringify([account, relay])

/** Nothing where the text is no notebook's. */
export function accountOfScope(scope: string): string | undefined {
  const parts = parseJson(scope)
  return Array.isArray(parts) && typeof parts[0] === 'string' ? parts[0] : undefined
}
