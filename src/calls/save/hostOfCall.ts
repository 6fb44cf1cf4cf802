/*
 * Finds the way to the computer that holds a call's session, and chooses the error when there is
 * none. A local host is looked up in the controller's list, while a cloud one first needs a scope
 * for its identity and world. The errors keep a deleted host or an outdated version apart from
 * states that may pass, such as being offline.
 */
import { areHostsKnown } from '#people/roster/hostPresence.ts'
import { type Computer, type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hostTakesBytes, hostTakesRecordChanges } from '#shared/hosts/versions.ts'
import type { CallSaveEntry } from './CallSaveEntry.ts'
import {
  CallSaveHostGoneError,
  CallSaveNotSentError,
  CallSaveTerminalError,
  saveErrorText,
} from './callSaveErrors.ts'
import { saveReason } from './saveReasons.ts'

export type CallSaveController = ComputerController &
  Pick<MultiNodeController, 'callScope' | 'cloud' | 'hosts' | 'regions'>

export const isListed = ({ hosts }: Pick<CallSaveController, 'hosts'>, device: string) =>
  hosts.some((row) => row.device === device)

const hostGoneError = () => new CallSaveHostGoneError(saveReason('宿主设备已删除'))
const notThereError = () => new CallSaveNotSentError(saveReason('这台电脑暂未上线，录音等它上线后继续上传'))

/** The computer of a call, or its assistant in the cloud. */
export async function hostOfCall(
  ctl: CallSaveController,
  { cloud, host, world }: Pick<CallSaveEntry, 'cloud' | 'host' | 'world'>,
): Promise<Computer> {
  // A host missing from the list counts as deleted only once areHostsKnown says so; until then it
  // is merely not online.
  if (!cloud) {
    // Until the relay has listed it, nobody knows its region, and elsewhere an order stays without an answer.
    if (!isListed(ctl, host)) throw areHostsKnown(ctl) ? hostGoneError() : notThereError()
    return computerOf(ctl, host)
  }
  if (cloud.hostDeviceId !== host) throw new CallSaveNotSentError(saveReason('云 Nimbra 身份已变化'))
  const place = world ?? 'code'
  // A restart gives it a new identity, and keeps its conversations.
  const identity = ctl.cloud.listed?.get(host)?.identity ?? cloud
  const scope = await ctl.callScope(identity, place).catch((error: unknown) => {
    // Compared with false on purpose: while the cloud list isn't loaded the result is undefined,
    // and the failure stays one that may pass.
    throw ctl.cloud.listed?.has(host) === false
      ? hostGoneError()
      : new CallSaveNotSentError(saveErrorText(error))
  })
  return computerOf(scope, host, place)
}

/**
 * Empty both for an unlisted device and for one that has reported no version.
 */
const versionOf = ({ hosts }: CallSaveController, device: string) =>
  hosts.find((row) => row.device === device)?.version ?? ''

export const takesRecordChanges = (ctl: CallSaveController, device: string) =>
  hostTakesRecordChanges(versionOf(ctl, device))

/** Why a computer doesn't take raw bytes now. */
export function noBytesError(ctl: CallSaveController, device: string): Error {
  // Presence comes first, then a missing version, so that only an online computer with a known
  // version can be turned down for good as too old.
  if (!ctl.hosts.some((row) => row.device === device && row.online)) return notThereError()
  const version = versionOf(ctl, device)
  if (!version) return new CallSaveNotSentError(saveReason('电脑还没报版本，稍后再试'))
  return hostTakesBytes(version)
    ? new CallSaveNotSentError(saveReason('电脑暂时不能接收录音，稍后再试'))
    : new CallSaveTerminalError(saveReason('电脑版本过旧，无法上传录音'))
}
