import { definedFields } from '#shared/definedFields.ts'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, isCount, isRecord } from '#shared/records.ts'
import type { RemoteInput } from './remoteInput.ts'

export const remoteControlChannelLabel = 'tovra-remote-control'

/** What the phone says on the channel; the inputs of a session are numbered from 1, over reconnections too. */
export type RemoteControlRequest =
  | { type: 'input'; seq: number; input: RemoteInput }
  | { type: 'ping'; sentAt: number }
  | { type: 'system-audio'; enabled: boolean }

const audioStates = ['muted', 'starting', 'playing', 'unavailable'] as const
export type SystemAudioState = (typeof audioStates)[number]

/** What the computer says on it. */
export type RemoteControlNotice =
  /** The answer to a ping, with the number of the last input that was carried out. */
  | { type: 'pong'; sentAt: number; appliedInputSeq?: number }
  | { type: 'system-audio'; state: SystemAudioState }
  /** The computer takes no input any more. */
  | { type: 'error'; message: string }

/** A message of the computer; nothing when it is none that the phone knows. */
export function readRemoteControlNotice(data: unknown): RemoteControlNotice | undefined {
  const message = typeof data === 'string' ? parseJson(data) : undefined
  if (!isRecord(message)) return
  if (message.type === 'error') {
    return { type: 'error', message: typeof message.message === 'string' ? message.message : '' }
  }
  if (message.type === 'system-audio') {
    const state = audioStates.find((known) => known === message.state)
    return state && { type: 'system-audio', state }
  }
  const sentAt = message.type === 'pong' ? finiteNumber(message.sentAt) : undefined
  if (sentAt === undefined) return
  const applied = message.appliedInputSeq
  return definedFields({
    type: 'pong',
    sentAt,
    appliedInputSeq: isCount(applied) ? applied : undefined,
  })
}
