import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import type { Translate } from '#shared/text/translate.ts'

/** The computer on which a colleague works. */
interface HostBadge {
  label: string
  online: boolean
  /** It is one of the account's. */
  known: boolean
}

export type HostPresence = 'online' | 'offline' | 'host-gone' | 'unknown'

const shortId = (hostId: string) => hostId.slice(0, 8)
const rowOf = (hosts: readonly HostRow[], hostId: string) => hosts.find(({ device }) => device === hostId)

/** With `cloudHosts`, once they are known, a cloud assistant that was removed counts as gone. */
export function hostBadge(
  hostId: string,
  hosts: readonly HostRow[],
  tr: Translate,
  cloudHosts?: readonly string[],
): HostBadge {
  const host = rowOf(hosts, hostId)
  if (host) return { label: host.name.trim() || shortId(hostId), online: host.online, known: true }
  if (isCloudHostId(hostId))
    return { label: tr('云 Nimbra'), online: false, known: cloudHosts?.includes(hostId) ?? true }
  return { label: shortId(hostId) || tr('未知电脑'), online: false, known: false }
}

/**
 * Whether the list of computers tells for sure that one is gone: each region has to be there and to have sent its own.
 */
export const areHostsKnown = (ctl: Pick<MultiNodeController, 'regions'>) =>
  ctl.regions().every(({ hostsSeen, status }) => status === 'online' && hostsSeen)

export function hostPresence({ known, online }: HostBadge, hostsKnown: boolean): HostPresence {
  if (known) return online ? 'online' : 'offline'
  return hostsKnown ? 'host-gone' : 'unknown'
}

const presenceLabels = { online: '在线', offline: '离线', 'host-gone': '宿主设备已删除' }

/** Translated by the caller. */
export const hostPresenceLabel = (presence: HostPresence) =>
  presence === 'unknown' ? undefined : presenceLabels[presence]

export const hostDisplayName = (hosts: readonly HostRow[], hostId: string, tr: Translate) =>
  rowOf(hosts, hostId)?.name.trim() || shortId(hostId) || tr('那台电脑')

/** For a computer that doesn't know a command yet. */
export function hostTooOldMessage(hosts: readonly HostRow[], hostId: string, tr: Translate) {
  const version = rowOf(hosts, hostId)?.version
  const name = `「${hostDisplayName(hosts, hostId, tr)}」${version ? `(v${version})` : ''}`
  return name + tr('上的 Pemberlo 版本太旧，还不认识这条命令 —— 把那台电脑上的 Pemberlo 更新到新版再试。')
}

/** Names a colleague's session in what a screen remembers of several. */
export const hostSessionKey = (
  ctl: Parameters<typeof hostScopeKey>[0] & Parameters<typeof accountKeyOf>[0],
  hostId: string,
  sessionId: string,
) => JSON.stringify([accountKeyOf(ctl), hostScopeKey(ctl, hostId, 'code'), sessionId])
