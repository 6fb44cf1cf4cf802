import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import type { MailAccountIcon } from '../../records/accountIcon.ts'
import { type ManualMailServers, parseManualMailServers } from '../../records/manualProfile.ts'

/** Servers that were entered without a network and wait for the relay. */
export interface ManualOutboxEdit {
  scope: string
  id: string
  email: string
  /** That of the shared servers on which the change builds. */
  version: number
  /** Opens `sealed`; the browser keeps it and never tells what it is. */
  key: CryptoKey
  sealed: string
  metadata?: { label?: string; icon?: MailAccountIcon }
}

interface Schema extends DBSchema {
  edits: { key: [scope: string, id: string]; value: ManualOutboxEdit; indexes: { scope: string } }
}

const database = lazyDatabase<Schema>('tovra.mail.manual-outbox', 1, (created) => {
  const edits = created.createObjectStore('edits', { keyPath: ['scope', 'id'] })
  edits.createIndex('scope', 'scope')
})

const opened = () =>
  database().catch(() => {
    throw new Error('无法打开本机待同步的邮箱设置')
  })

async function readManualOutbox(scope: string): Promise<ManualOutboxEdit[]> {
  const edits = await opened()
  try {
    return await edits.getAllFromIndex('edits', 'scope', scope)
  } catch {
    throw new Error('无法读取本机待同步的邮箱设置')
  }
}

/** Replaces or removes the record that the caller has seen; another window may have written a newer one. */
async function swapManualOutboxEdit(
  scope: string,
  id: string,
  expectedSealed: string | undefined,
  next?: ManualOutboxEdit,
) {
  const change = (await opened()).transaction('edits', 'readwrite')
  const present = await change.store.get([scope, id])
  const isExpected = present?.sealed === expectedSealed
  if (isExpected && next) await change.store.put(next)
  else if (isExpected) await change.store.delete([scope, id])
  await change.done
  if (!isExpected) throw new Error('本机待同步的邮箱设置已更改，请重新打开后再保存')
}

/** Removes what an account has left on this phone, whatever its relay was. */
async function forgetManualOutbox(isTheirs: (scope: string) => boolean) {
  const edits = await opened()
  for (const [scope, id] of await edits.getAllKeys('edits'))
    if (isTheirs(scope)) await edits.delete('edits', [scope, id])
}

export const manualOutbox = {
  read: readManualOutbox,
  swap: swapManualOutboxEdit,
  forget: forgetManualOutbox,
}

export type ManualOutbox = Pick<typeof manualOutbox, 'read' | 'swap'>

const ivLength = 12

export async function openOutboxEdit({ sealed, key }: ManualOutboxEdit): Promise<ManualMailServers> {
  const bytes = base64ToBytes(sealed)
  const iv = bytes.subarray(0, ivLength)
  const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, bytes.subarray(ivLength))
  return parseManualMailServers(JSON.parse(new TextDecoder().decode(text)))
}
