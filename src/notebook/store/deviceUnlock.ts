import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import type { NotebookCipher } from '../notes/note.ts'
import { decryptNoteText, encryptNoteText, randomBytes } from './cipher.ts'
import { accountOfScope } from './notebookScope.ts'

/** Opens one locked note with a passkey of this device. */
interface NotebookDeviceUnlock {
  /** The passkey's. */
  id: string
  salt: string
  /** The note's password, locked with what the passkey makes of the salt. */
  box: NotebookCipher
}

const cannotUnlock = '此设备无法使用通行密钥解锁'

export const deviceUnlockKey = (scope: string, id: string) => JSON.stringify(['notebook-device', scope, id])

/** Whether this device knows its user by a finger, a face or a code. */
export const canUnlockWithDevice = async () => {
  try {
    return (await globalThis.PublicKeyCredential?.isUserVerifyingPlatformAuthenticatorAvailable()) ?? false
  } catch {
    return false
  }
}

/** Makes a passkey that opens the note; the user is asked twice. */
export async function createDeviceUnlock(
  password: string,
  storageKey: string,
): Promise<NotebookDeviceUnlock> {
  const credential = await navigator.credentials.create({
    publicKey: {
      rp: { name: 'Pemberlo' },
      user: { id: randomBytes(32), name: storageKey, displayName: storageKey },
      challenge: randomBytes(32),
      pubKeyCredParams: [
        { type: 'public-key', alg: -7 },
        { type: 'public-key', alg: -257 },
      ],
      authenticatorSelection: { authenticatorAttachment: 'platform', userVerification: 'required' },
      extensions: { prf: {} },
    },
  })
  if (!credential) throw new Error('未创建设备凭据')
  const id = bytesToBase64(new Uint8Array((credential as PublicKeyCredential).rawId))
  const salt = bytesToBase64(randomBytes(32))
  const secret = await evaluateDevicePrf(id, salt)
  return { id, salt, box: await encryptNoteText(password, secret, storageKey) }
}

/** The secret that the passkey makes of a salt, always the same. */
async function evaluateDevicePrf(id: string, salt: string): Promise<string> {
  const credential = await navigator.credentials.get({
    publicKey: {
      challenge: randomBytes(32),
      allowCredentials: [{ type: 'public-key', id: base64ToBytes(id) }],
      userVerification: 'required',
      extensions: { prf: { eval: { first: base64ToBytes(salt) } } },
    },
  })
  const first = (credential as PublicKeyCredential | null)?.getClientExtensionResults().prf?.results?.first
  if (!first) throw new Error(cannotUnlock)
  return bytesToBase64(
    ArrayBuffer.isView(first)
      ? new Uint8Array(first.buffer, first.byteOffset, first.byteLength)
      : new Uint8Array(first),
  )
}

/** The note's password. */
export const openDeviceUnlock = async ({ id, salt, box }: NotebookDeviceUnlock, storageKey: string) =>
  decryptNoteText(box, await evaluateDevicePrf(id, salt), storageKey)

export function storedDeviceUnlock(storageKey: string, store: KeyValueStore = keyValue) {
  const record = parseJson(store.get(storageKey) ?? '')
  const isWhole =
    isRecord(record) &&
    isRecord(record.box) &&
    typeof record.id === 'string' &&
    typeof record.salt === 'string'
  return isWhole ? (record as unknown as NotebookDeviceUnlock) : undefined
}

function storedKeys(store: KeyValueStore) {
  return store.keys().flatMap((key) => {
    const [kind, scope, id] = key.startsWith('["notebook-device"') ? (parseJson(key) as unknown[]) : []
    return kind === 'notebook-device' ? { key, scope: String(scope), id } : []
  })
}

/**
 * Where this device keeps what opens the account's note: under the region that was in use when it was made, and with
 * whose name it is sealed. That of the region in use comes first.
 */
export function deviceUnlockKeys(scope: string, id: string, store: KeyValueStore = keyValue) {
  const isOwn = (other: { scope: string; id: unknown }) =>
    other.id === id && accountOfScope(other.scope) === accountOfScope(scope)
  const found = storedKeys(store).filter(isOwn)
  return found
    .sort((one, other) => Number(other.scope === scope) - Number(one.scope === scope))
    .map(({ key }) => key)
}

/** Forgets those of the notebooks. */
export function forgetDeviceUnlocks(scopes: readonly string[], store: KeyValueStore = keyValue) {
  for (const { key, scope } of storedKeys(store)) if (scopes.includes(scope)) store.remove(key)
}
