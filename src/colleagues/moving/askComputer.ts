import { hostTooOldMessage } from '#people/roster/hostPresence.ts'
import { isUnknownMethodError } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'

const timeoutMs = 20_000

/** Has a computer do its part in moving a colleague. */
export async function askComputer(
  ctl: ComputerController,
  host: string,
  params: { action: string; id: string } & Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const reply = await computerOf(ctl, host, 'code').command('colleagues.mobility', params, timeoutMs)
  return isRecord(reply) ? reply : {}
}

/** What went wrong on a computer, for the user. One that is too old to take part is named. */
export const explain = (error: string, hosts: readonly HostRow[], host: string, tr: Translate) =>
  isUnknownMethodError(error) ? hostTooOldMessage(hosts, host, tr) : tr(error)
