import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { exactRecord, MailAccountSyncProtocolError } from './syncChecks.ts'

const ivBytes = 12
const tagBytes = 16
const ciphertextMaxBytes = 196_608

/** A secret as the server keeps it, encrypted with the account's key. */
export interface CredentialEnvelope {
  v: 1
  alg: 'A256GCM'
  iv: string
  ciphertext: string
}

export function parseCredentialEnvelope(value: unknown): CredentialEnvelope {
  const { v, alg, iv, ciphertext } = exactRecord(value, ['v', 'alg', 'iv', 'ciphertext'])
  const isSound =
    v === 1 &&
    alg === 'A256GCM' &&
    base64DecodedLength(iv, ivBytes) === ivBytes &&
    base64DecodedLength(ciphertext, ciphertextMaxBytes) >= tagBytes
  if (!isSound) throw new MailAccountSyncProtocolError()
  return { v, alg, iv: iv as string, ciphertext: ciphertext as string }
}

/** How many bytes a base64 text stands for; fails when it is none or stands for more than the limit. */
function base64DecodedLength(text: unknown, max: number): number {
  const isBase64 =
    typeof text === 'string' &&
    text.length <= 2 * max &&
    text.length % 4 === 0 &&
    /^[A-Za-z\d+/]+={0,2}$/.test(text)
  const length = isBase64 ? (text.length / 4) * 3 - (text.length - withoutEnding(text, '=').length) : 0
  if (!isBase64 || length > max) throw new MailAccountSyncProtocolError()
  return length
}

/** The envelope of a text that was encrypted for the computers of the account, and back. */
export function toCredentialEnvelope(cipherText: string): CredentialEnvelope {
  const [iv, ciphertext] = cipherText.split('.')
  return parseCredentialEnvelope({ v: 1, alg: 'A256GCM', iv, ciphertext })
}

export const cipherTextOf = ({ iv, ciphertext }: CredentialEnvelope) => `${iv}.${ciphertext}`
