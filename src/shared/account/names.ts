/** The form in which account names are compared and name caches. */
export const normalizeAccount = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/** Whether both name the same account; nobody is no account. */
export const sameAccount = (a: unknown, b: unknown) =>
  normalizeAccount(a) !== '' && normalizeAccount(a) === normalizeAccount(b)
