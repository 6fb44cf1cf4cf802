import { definedFields } from '#shared/definedFields.ts'
import { type CloudIdentity, parseCloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { fieldsOf, filledText, finiteNumber, isRecord, trimmedText } from '#shared/records.ts'

/** An assistant in the cloud as the relay tells of it. */
export interface CloudWorkspace {
  workspaceId: string
  /** Grows with each restart and recovery. */
  generation: number
  /** "allocating", "provisioning", "ready", "error", "deleting", "deleted" or something newer. */
  state: string
  /** It can be talked to. */
  ready: boolean
  /** It is deleted, or about to be. */
  leaving: boolean
  identity?: CloudIdentity
  /** What its user calls it. */
  name?: string
  /** Why it stopped last, and which generation that was. */
  lastFailure?: { reason: string; generation: number }
  /** It kept stopping, so it isn't started again by itself until then, if ever. */
  halted?: { reason: string; retryAt?: number }
}

const reasonOf = (value: unknown) => filledText(fieldsOf(value).reason)

/** Nothing where the row is at odds with itself. */
function identityOf(row: Record<string, unknown>) {
  const { workspaceId, hostDeviceId, generation } = row
  const own = { workspaceId, hostDeviceId, generation }
  const identity = parseCloudIdentity(row.identity ?? { kind: 'cloud-nimbra', ...own })
  const fields = ['workspaceId', 'hostDeviceId', 'generation'] as const
  const fits = fields.every((field) => own[field] === undefined || own[field] === identity?.[field])
  return fits ? identity : undefined
}

function readWorkspace(row: Record<string, unknown>): CloudWorkspace | undefined {
  const identity = identityOf(row)
  const workspaceId = filledText(row.workspaceId) ?? identity?.workspaceId
  if (!workspaceId) return undefined
  const { state, desiredState } = row
  const { lastFailure, halted } = fieldsOf(row.recovery)
  const failure = reasonOf(lastFailure)
  return definedFields({
    workspaceId,
    generation: identity?.generation ?? finiteNumber(row.generation) ?? 0,
    state: filledText(state) ?? '',
    ready: state === 'ready' && (desiredState === undefined || desiredState === 'ready'),
    leaving: state === 'deleting' || state === 'deleted' || desiredState === 'deleted',
    identity,
    name: trimmedText(row.name),
    lastFailure: failure
      ? { reason: failure, generation: finiteNumber(fieldsOf(lastFailure).generation) ?? 0 }
      : undefined,
    halted: isRecord(halted)
      ? definedFields({ reason: reasonOf(halted) ?? '', retryAt: finiteNumber(halted.retryAt) })
      : undefined,
  })
}

/** The account's workspaces in the relay's answer, former ones too; nothing when it is no list. */
export function readWorkspaces(reply: unknown, account: string): readonly CloudWorkspace[] | undefined {
  const { workspaces } = fieldsOf(reply)
  if (!Array.isArray(workspaces)) return undefined
  const isOthers = ({ ownerAccountId }: Record<string, unknown>) =>
    account !== '' && ownerAccountId !== undefined && ownerAccountId !== account
  return workspaces
    .filter((row) => isRecord(row) && !isOthers(row))
    .map(readWorkspace)
    .filter((row) => row !== undefined)
}
