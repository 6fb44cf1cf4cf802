import type { Computer } from '#relay/hosts/computerOf.ts'
import { isPhoneSessionId } from '#shared/hosts/sessionIds.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'

const devicesMs = 10_000
const openMs = 15_000

/** A phone that a computer can operate. */
export interface ControlledPhone {
  deviceId: string
  name: string
  online: boolean
}

/** The conversation in which the assistant of a computer operates one phone. */
export interface PhoneSession {
  /** The computer. */
  host: string
  sessionId: string
  deviceId: string
}

/** One phone, or one of these conversations that is known already. */
export type WantedPhone = { deviceId: string } | { sessionId: string }

type Commanded = Pick<Computer, 'command' | 'device'>

function readPhone(row: unknown): ControlledPhone | undefined {
  const { deviceId: id, label, name, online } = isRecord(row) ? row : {}
  const deviceId = filledText(id)
  if (!deviceId) return undefined
  return { deviceId, name: filledText(label) ?? filledText(name) ?? deviceId, online: online === true }
}

export async function listPhones(computer: Commanded) {
  const reply = await computer.command('phoneControl.devices', {}, devicesMs)
  return readRows(isRecord(reply) && reply.devices, readPhone)
}

/** Fails when the computer opens anything else than what was asked for. */
export async function openPhoneSession(computer: Commanded, wanted: WantedPhone): Promise<PhoneSession> {
  const reply = await computer.command('phoneControl.open', wanted, openMs)
  const answer = isRecord(reply) ? reply : {}
  const { sessionId } = answer
  const deviceId = filledText(answer.deviceId)
  const isWanted = Object.entries(wanted).every(([name, value]) => answer[name] === value)
  if (!isWanted || !isPhoneSessionId(sessionId) || !deviceId)
    throw new Error('电脑未返回独立手机会话，请更新电脑端')
  return { host: computer.device, sessionId, deviceId }
}
