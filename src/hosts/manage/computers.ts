/*
 * Sorts hosts into the groups of a list and works out their names, labels and update channels. It
 * keeps no state: each answer follows from the fields of a host row, with a translator passed in
 * where words are needed. Whether a host can be updated rests on its channel and on its being
 * online.
 */
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import type { Translate } from '#shared/text/translate.ts'

const platforms: Partial<Record<string, string>> = { darwin: 'macOS', win32: 'Windows', linux: 'Linux' }

/** To be translated. */
export const platformLabel = (platform = '') => platforms[platform] ?? (platform || '未知')

const clients = { cli: '命令行', desktop: '桌面版' } as const

export function hostVersionLabel({ client, version }: Pick<HostRow, 'client' | 'version'>, tr: Translate) {
  // Without a version there is no label, even if the client is known.
  if (!version) return ''
  return `${client ? `${tr(clients[client])} ` : ''}v${version}`
}

/** To be translated. */
export const storageLabel = ({ storage }: Pick<HostRow, 'storage'>) =>
  storage && (storage === 'file' ? '文件存储(降级)' : 'SQLite')

export const hostName = ({ device, name }: Pick<HostRow, 'device' | 'name'>, tr: Translate) =>
  isCloudHostId(device) ? tr('我的云 Nimbra') : name || tr('未命名电脑')

export interface HostGroups {
  cloud: HostRow[]
  computers: HostRow[]
  otherHosts: HostRow[]
  offline: HostRow[]
}

export function groupHostsForList(hosts: readonly HostRow[]): HostGroups {
  // Made anew on each call; within a group the hosts keep the order they came in.
  const groups: HostGroups = { cloud: [], computers: [], otherHosts: [], offline: [] }
  for (const host of hosts) groups[groupOf(host)].push(host)
  return groups
}

/**
 * The order of the checks matters: a cloud host stays in its group even while offline, and only
 * online hosts are told apart by client. One without a client goes to otherHosts.
 */
function groupOf({ device, online, client }: HostRow): keyof HostGroups {
  if (isCloudHostId(device)) return 'cloud'
  if (!online) return 'offline'
  return client === 'desktop' ? 'computers' : 'otherHosts'
}

export type UpdateChannel = 'cli' | 'mac' | 'windows'

/** Which builds the host takes; none for one that can't be looked after from here. */
export function updateChannelOf({ client, platform }: HostRow): UpdateChannel | undefined {
  if (client === 'cli') return 'cli'
  if (client !== 'desktop') return undefined
  // A desktop client on Linux gets no channel and so is left out of updates.
  return platform === 'darwin' ? 'mac' : platform === 'win32' ? 'windows' : undefined
}

/** Whether the host can be updated and restarted from here, now. */
export const canUpdateDesktop = (host: HostRow) => host.online && updateChannelOf(host) !== undefined
