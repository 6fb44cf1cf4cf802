const cipherText = /^[A-Za-z0-9+/]{16}\.[A-Za-z0-9+/]{24,}={0,2}$/

/** The shape of an encrypted text, by which stored records are told before any decryption. */
export const looksEncrypted = (value: unknown): value is string =>
  typeof value === 'string' && cipherText.test(value)
