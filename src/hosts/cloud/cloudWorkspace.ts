import { definedFields } from '#shared/definedFields.ts'
import { type CloudIdentity, cloudWorkspaceIdentity } from '#shared/hosts/cloudIdentity.ts'
import { fieldsOf, filledText, finiteNumber, isRecord } from '#shared/records.ts'

/** The user's assistant in the cloud as the relay tells of it. */
export interface CloudWorkspace {
  workspaceId: string
  /** Grows with each restart and recovery. */
  generation: number
  /** "allocating", "provisioning", "ready", "error", "deleting" or something newer. */
  state: string
  identity?: CloudIdentity
  /** Why it stopped last, and which generation that was. */
  lastFailure?: { reason: string; generation: number }
  /** It kept stopping, so it isn't started again by itself until then, if ever. */
  halted?: { reason: string; retryAt?: number }
}

const reasonOf = (value: unknown) => filledText(fieldsOf(value).reason)

function readWorkspace(row: Record<string, unknown>): CloudWorkspace | undefined {
  const workspaceId = filledText(row.workspaceId)
  if (!workspaceId) return undefined
  const identity = cloudWorkspaceIdentity(row)
  const { lastFailure, halted } = fieldsOf(row.recovery)
  const failure = reasonOf(lastFailure)
  return definedFields({
    workspaceId,
    generation: identity?.generation ?? finiteNumber(row.generation) ?? 0,
    state: filledText(row.state) ?? '',
    identity,
    lastFailure: failure
      ? { reason: failure, generation: finiteNumber(fieldsOf(lastFailure).generation) ?? 0 }
      : undefined,
    halted: isRecord(halted)
      ? definedFields({ reason: reasonOf(halted) ?? '', retryAt: finiteNumber(halted.retryAt) })
      : undefined,
  })
}

/** The account's workspace among all that the relay lists, and how many former ones are. */
export function readWorkspaces(reply: Record<string, unknown>) {
  if (!Array.isArray(reply.workspaces)) return undefined
  const rows = reply.workspaces.filter(isRecord)
  const live = rows.filter(({ state }) => state !== 'deleted').map(readWorkspace)
  return { workspace: live.find((row) => row !== undefined), former: rows.length - live.length }
}

/** While it holds, the phone looks again and again. */
export const isChanging = (workspace: CloudWorkspace | undefined) =>
  workspace !== undefined && !workspace.halted && workspace.state !== 'ready'
