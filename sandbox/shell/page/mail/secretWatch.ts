import { noteFault } from '../faults.ts'

/** Part of every password and token of the mail world. */
const mark = 'sandboxmailcode'

/** The same where a file's content is written as base64, at each of the three places that it can have in it. */
const encoded = ['', '.', '..'].map((before) => btoa(`${before}${mark}`).slice(before.length && 4, -4))

function mentionsSecret(value: unknown, depth = 0): boolean {
  if (typeof value === 'string') return [mark, ...encoded].some((text) => value.includes(text))
  if (value instanceof Error) return mentionsSecret(`${value.message} ${value.stack}`)
  if (typeof value !== 'object' || value === null || depth > 8) return false
  const isPlain = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype
  return isPlain && Object.values(value).some((part) => mentionsSecret(part, depth + 1))
}

/** Notes it as a fault when a password or token turns up where everybody could read it. */
export function refuseSecretIn(where: string, ...values: unknown[]) {
  if (values.some((value) => mentionsSecret(value))) noteFault(where, 'a password or token in the clear')
}

/** Looks through all that the page writes to its log and storage, and through the addresses that it asks for. */
export function watchForSecrets() {
  watch(Storage.prototype, 'setItem', 'storage')
  watch(IDBObjectStore.prototype, 'put', 'database')
  watch(IDBObjectStore.prototype, 'add', 'database')
  watch(history, 'pushState', 'address')
  watch(history, 'replaceState', 'address')
  for (const name of ['debug', 'info', 'log', 'warn', 'error'] as const) watch(console, name, 'log')
  watch(window, 'fetch', 'request', ([request, init]) =>
    String(request).startsWith('/sandbox/') ? [] : [String(request), (init as RequestInit)?.body],
  )
}

function watch<Owner extends object>(
  owner: Owner,
  name: keyof Owner,
  where: string,
  shown = (values: unknown[]) => values,
) {
  const original = owner[name] as (...values: unknown[]) => unknown
  owner[name] = function (this: unknown, ...values: unknown[]) {
    refuseSecretIn(where, ...shown(values))
    return original.apply(this, values)
  } as Owner[keyof Owner]
}
