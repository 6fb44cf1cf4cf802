import { ValueStore } from '#platform/ValueStore.ts'
import { isRecord } from '#shared/records.ts'
import { type CredentialEnvelope, parseCredentialEnvelope } from '../records/credentialEnvelope.ts'

/** A renewed sign-in that the relay hasn't taken yet, encrypted as there, and the one in whose place it belongs. */
export interface RenewedSignIn {
  former: CredentialEnvelope
  sealed: CredentialEnvelope
}

function readRenewedSignIn(value: unknown): RenewedSignIn | undefined {
  if (!isRecord(value)) return undefined
  try {
    return { former: parseCredentialEnvelope(value.former), sealed: parseCredentialEnvelope(value.sealed) }
  } catch {
    return undefined
  }
}

/** By account. The former sign-in may have ended, so these outlive the app. */
export const renewedSignIns = new ValueStore('tovra.mail.sign-ins', 'renewed', readRenewedSignIn)

export type RenewedSignIns = Pick<typeof renewedSignIns, 'get' | 'set' | 'delete'>

/** None of them opens without the key of its account. */
export const forgetRenewedSignIns = () => renewedSignIns.clear()
