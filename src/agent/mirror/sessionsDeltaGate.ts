/*
 * Decides whether a computer can send a session's changes alone, with as few questions as
 * possible. A cloud host is judged by the flags of its row or, for its workspace, by a probe while
 * it is bound; another computer is judged by its version and probed only if that isn't enough.
 * Probes are kept as promises in a map of the module, so later callers get the same answer.
 */
import { errorMessage } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { hostSupportsSessionsDelta, supportsSessionsDelta } from '#shared/hosts/versions.ts'
import { isRecord } from '#shared/records.ts'

const probeMs = 8000

/** What computers answered when they were asked; a probe under way is shared. */
const sessionsDeltaProbes = new Map<string, Promise<boolean>>()

type GateController = ComputerController & Pick<MultiNodeController, 'hosts' | 'moduleHosts'>

/** Whether the computer sends only what changed in a session, and leaves out what nobody looks at. */
export async function sessionsDeltaGate(
  ctl: GateController,
  host: string | undefined,
  world: World = 'code',
) {
  if (!host) return false
  const isCloud = isCloudHostId(host)
  const { boundCloud } = ctl
  if (isCloud && world === 'code') {
    return ctl.moduleHosts.some(
      (row) => row.device === host && row.online && row.cloudCode === 1 && row.sessionsDelta === 1,
    )
  }
  if (isCloud) {
    const isBound = ctl.boundCloudCurrent && boundCloud?.hostDeviceId === host && boundCloud.generation > 0
    if (!isBound) return false
    // The workspace and the generation are part of the key, so a new binding is asked afresh
    // instead of inheriting an old answer.
    const key = JSON.stringify([ctl.account, host, boundCloud.workspaceId, boundCloud.generation, world])
    return probe(
      ctl,
      host,
      key,
      { world },
      (reply) => isRecord(reply) && reply.cloudWorkspaceSessionsDelta === 1,
    )
  }
  const version = ctl.hosts.find((row) => row.device === host)?.version
  if (hostSupportsSessionsDelta(version)) return true
  // With the version in the key, a computer that reports another one isn't judged by its earlier
  // answer.
  return probe(ctl, host, [ctl.account, host, version ?? ''].join('|'), {}, supportsSessionsDelta, version)
}

function probe(
  ctl: GateController,
  host: string,
  key: string,
  params: { world?: World },
  supports: (reply: unknown) => boolean,
  version?: string,
) {
  // A no that came as a reply is kept as well, and only a failed question is dropped.
  const known = sessionsDeltaProbes.get(key)
  if (known) return known
  const log = (outcome: string) =>
    console.info(`[chat-sync] delta gate host=${host.slice(0, 8)} v=${version ?? '?'} cap=${outcome}`)
  const info = computerOf(ctl, host).command('system.info', { probe: 'sessions.delta', ...params }, probeMs)
  const asked = info.then(
    (reply) => {
      const isSupported = supports(reply)
      log(isSupported ? '1' : 'absent')
      return isSupported
    },
    (error: unknown) => {
      sessionsDeltaProbes.delete(key)
      log(`unread cause=${JSON.stringify(errorMessage(error).slice(0, 120))}`)
      return false
    },
  )
  // The handlers above run later than this line even if the command has already failed, so the
  // deletion can't come before the entry is set.
  sessionsDeltaProbes.set(key, asked)
  return asked
}
