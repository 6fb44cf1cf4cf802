/*
 * Turns hosts into the rows of an update list. Those that can be updated now are compared with the
 * newest version of their own channel, then sorted by state and name; the caller supplies the
 * comparison.
 */
import type { AppVersions } from '#relay/http/RelayReads.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { canUpdateDesktop, type UpdateChannel, updateChannelOf } from './computers.ts'

/**
 * The position is the sort rank, and the type of a row's state is derived from this list.
 */
const order = ['pending', 'unknown', 'latest'] as const

export interface DesktopUpdateRow {
  device: string
  name: string
  platformKey: UpdateChannel
  /** The version that runs, and the newest one; empty while unknown. */
  from: string
  to: string
  state: (typeof order)[number]
}

/** What there is to update, the most pressing first. */
export function desktopUpdateRows(
  hosts: readonly HostRow[],
  versions: AppVersions | null,
  isNewer: (a: string, b: string) => boolean,
): DesktopUpdateRow[] {
  const rows = hosts.filter(canUpdateDesktop).flatMap((host): DesktopUpdateRow[] => {
    const platformKey = updateChannelOf(host)
    // The filter has let through only hosts with a channel; this narrows the type.
    if (!platformKey) return []
    const from = host.version ?? ''
    const to = versions?.[platformKey]?.version ?? ''
    // A version missing on either side gives unknown before anything is compared. With 1.9 running
    // and 1.10 offered it is pending.
    const state = !from || !to ? 'unknown' : isNewer(to, from) ? 'pending' : 'latest'
    return [
      {
        device: host.device,
        name: host.name.trim() || host.device.slice(0, 8),
        platformKey,
        from,
        to,
        state,
      },
    ]
  })
  return rows.sort((a, b) => order.indexOf(a.state) - order.indexOf(b.state) || a.name.localeCompare(b.name))
}
