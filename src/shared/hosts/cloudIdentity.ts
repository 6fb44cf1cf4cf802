import { isRecord } from '../records.ts'

/** One assistant in the cloud. A restart gives it a new generation. */
export interface CloudIdentity {
  kind: 'cloud-nimbra'
  workspaceId: string
  hostDeviceId: string
  generation: number
}

export const uuidPattern = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i

/** Codes of a passing outage behind the cloud service: nobody knows whether the request was carried out. */
export const cloudUpstreamErrors: readonly string[] = ['CLOUD_UPSTREAM_UNAVAILABLE']

export const isCloudHostId = (id: unknown): id is string => typeof id === 'string' && id.startsWith('cloud-')

export function parseCloudIdentity(value: unknown): CloudIdentity | undefined {
  const identity = parseCloudIdentityLoose(value)
  return identity && uuidPattern.test(identity.workspaceId) ? identity : undefined
}

/** The identity of a cloud computer, whatever version its UUID has. */
export function parseCloudIdentityLoose(value: unknown): CloudIdentity | undefined {
  if (!isRecord(value) || value.kind !== 'cloud-nimbra') return
  const { kind, workspaceId, hostDeviceId, generation } = value
  if (typeof workspaceId !== 'string' || !anyUuid.test(workspaceId)) return
  if (hostDeviceId !== `cloud-${workspaceId}` || !isGeneration(generation)) return
  return { kind, workspaceId, hostDeviceId, generation }
}

const anyUuid = /^[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}$/i

const isGeneration = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) > 0
