import { whileThere } from '#hosts/whileThere.ts'
import { hostTooOldMessage } from '#people/roster/hostPresence.ts'
import { isUnknownMethodError } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'

const timeoutMs = 20_000

export type MobilityCtl = Pick<MultiNodeController, 'changes' | 'command' | 'reachOf'>

/** Has a computer do its part in moving a colleague. */
export async function askComputer(
  ctl: MobilityCtl,
  host: string,
  params: { action: string; id: string } & Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const world = isCloudHostId(host) && { world: 'code' }
  const command = ctl.command('colleagues.mobility', { ...params, ...world }, timeoutMs, host)
  const reply = await whileThere(ctl, host, command)
  return isRecord(reply) ? reply : {}
}

/** What went wrong on a computer, for the user. One that is too old to take part is named. */
export const explain = (error: string, hosts: readonly HostRow[], host: string, tr: Translate) =>
  isUnknownMethodError(error) ? hostTooOldMessage(hosts, host, tr) : tr(error)
