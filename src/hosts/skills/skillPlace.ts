import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { type CloudIdentity, isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { cloudBindingKey } from '#shared/hosts/hostScope.ts'
import type { SkillWorld } from './skillRecords.ts'

/** What the app-wide controller knows of computers and of assistants in the cloud. */
export interface SkillHosts {
  readonly hosts: readonly HostRow[]
  readonly moduleHosts: readonly CloudHostRow[]
  /** Assistants in the cloud that take commands. */
  readonly cloudAssistTargets: readonly CloudIdentity[]
  moduleIdentity(device: string): CloudIdentity | undefined
  /** The selected computer. */
  readonly host: string | undefined
  /** The page is about this assistant in the cloud only, as long as it is still the one that it was. */
  readonly bound?: { identity: CloudIdentity; isCurrent: boolean }
}

/** What was asked for: by whoever opened the page, and by the user since. */
export interface SkillWish {
  world: SkillWorld
  hostDevice?: string
  /** The world that the user chose, for the device that was shown then. */
  picked?: { device: string; world: SkillWorld }
}

/** Whose skills are shown. */
export interface SkillPlace {
  device: string
  isCloud: boolean
  world: SkillWorld
  /** The device hasn't the world that was asked for. */
  isForced: boolean
  /** An assistant in the cloud has one identity for each world that it serves. */
  identities: Partial<Record<SkillWorld, CloudIdentity>>
  /** Why its skills can't be had just now. */
  trouble?: string
}

const sameIdentity = (one: CloudIdentity, other: CloudIdentity) =>
  cloudBindingKey(one) === cloudBindingKey(other)

const codeModules = ({ moduleHosts }: SkillHosts) =>
  moduleHosts.filter((row) => row.online && row.cloudCodeSkills === 1)

/** Where the page begins when nobody named a device. */
export function defaultSkillDevice(ctl: SkillHosts) {
  return (
    ctl.bound?.identity.hostDeviceId ??
    ctl.host ??
    ctl.hosts.find(({ device, online }) => online && !isCloudHostId(device))?.device ??
    ctl.cloudAssistTargets[0]?.hostDeviceId ??
    codeModules(ctl)[0]?.device
  )
}

const isCloudDevice = (ctl: SkillHosts, device: string) =>
  isCloudHostId(device) || ctl.moduleHosts.some((row) => row.device === device)

function identitiesOf(ctl: SkillHosts, device: string): SkillPlace['identities'] {
  const counts = (identity: CloudIdentity | undefined) =>
    !ctl.bound || (identity && ctl.bound.isCurrent && sameIdentity(identity, ctl.bound.identity))
      ? identity
      : undefined
  // A conversation with it may have found it as a host of modules only.
  const conversation = ctl.bound && ctl.moduleIdentity(device)
  const target = ctl.cloudAssistTargets.find(({ hostDeviceId }) => hostDeviceId === device)
  const workspace = counts(target ?? conversation)
  const module = codeModules(ctl).some((row) => row.device === device)
    ? ctl.moduleIdentity(device)
    : undefined
  const code = counts(workspace && module && !sameIdentity(workspace, module) ? undefined : module)
  return { ...(workspace && { workspace }), ...(code && { code }) }
}

/** An assistant in the cloud may serve one of the worlds only; then that one is shown, unless the other was named for it. */
function effectiveWorld(
  { world, hostDevice, picked }: SkillWish,
  device: string,
  identities: SkillPlace['identities'],
): SkillWorld {
  const isPicked = picked?.device === device
  const asked = isPicked ? picked.world : world
  const isNamed = hostDevice === device
  if (!identities.code) return asked === 'code' && (isNamed || isPicked) ? 'code' : 'workspace'
  if (!identities.workspace) return asked === 'workspace' && isNamed ? 'workspace' : 'code'
  return asked
}

export function skillPlace(ctl: SkillHosts, device: string, wish: SkillWish): SkillPlace {
  const asked = wish.picked?.device === device ? wish.picked.world : wish.world
  if (!isCloudDevice(ctl, device)) {
    const isOnline = ctl.hosts.some((row) => row.device === device && row.online)
    return {
      device,
      isCloud: false,
      world: asked,
      isForced: false,
      identities: {},
      ...(!isOnline && { trouble: '所选电脑已离线，请连接后重试。' }),
    }
  }
  const identities = identitiesOf(ctl, device)
  const world = effectiveWorld(wish, device, identities)
  const isOld = world === 'code' && ctl.moduleHosts.some((row) => row.device === device && row.online)
  return {
    device,
    isCloud: true,
    world,
    isForced: world !== asked,
    identities,
    ...(!identities[world] && {
      trouble: isOld ? '请升级云 Nimbra 以管理代码技能。' : '云 Nimbra 暂时不可用，请重新连接后重试。',
    }),
  }
}

/** Differs as soon as an answer for the one place says nothing of the other. */
export const skillPlaceKey = ({ device, world, identities, trouble }: SkillPlace, account: string) => {
  const { code, workspace } = identities
  const keys = [code, workspace].map((identity) => identity && cloudBindingKey(identity))
  return JSON.stringify([account, device, world, ...keys, trouble !== undefined])
}

export interface SkillHostChoice {
  device: string
  name: string
}

/** Where skills can be managed now: computers, then assistants in the cloud. */
export function skillHostChoices(ctl: SkillHosts, cloudName: string): readonly SkillHostChoice[] {
  const cloud = [
    ...ctl.cloudAssistTargets.map(({ hostDeviceId }) => hostDeviceId),
    ...codeModules(ctl).map(({ device }) => device),
  ]
  const computers = ctl.hosts.filter(({ device, online }) => online && !cloud.includes(device))
  const all = [
    ...computers.map(({ device, name }) => ({ device, name: name || device })),
    ...[...new Set(cloud)].map((device) => ({ device, name: cloudName })),
  ]
  const only = ctl.bound?.identity.hostDeviceId
  return only ? all.filter(({ device }) => device === only) : all
}
