/*
 * Keeps the phones that an assistant operates and ties each to one of the assistant's sessions.
 * The session id is computed from the device id, so no table links the two and either can lead to
 * the phone. Budgets are kept here by session id, while the session and its title are the
 * assistant's.
 */
import { assistantOf } from '../../../assistant/assistantOf.ts'
import type { Computer } from '../../../computer/computer.ts'
import { Refusal } from '../../../computer/method.ts'
import { stateOf } from '../../../core/stateOf.ts'

export interface PlayedPhone {
  deviceId: string
  /** What its owner calls it. */
  label?: string
  /** Its make. */
  name: string
  online: boolean
}

/**
 * For 'till' this is 'wsphone-till'.
 */
const sessionIdOf = ({ deviceId }: PlayedPhone) => `wsphone-${deviceId}`

/** The phones that a computer's assistant operates; each has a conversation of its own. */
export class Phones {
  readonly list: PlayedPhone[] = [
    { deviceId: 'till', label: '城西店收银手机', name: 'Pixel 7a', online: true },
    { deviceId: 'stock', name: 'Galaxy A15', online: true },
    { deviceId: 'spare', label: '湖滨店备用机', name: 'Pixel 6', online: false },
  ]
  readonly #budgets = new Map<string, number>()

  constructor(private readonly computer: Computer) {}

  open(wanted: { deviceId?: string; sessionId?: string }) {
    // A field that wasn't given is undefined and equals neither string, so only the given one
    // decides.
    const phone = this.list.find(
      (phone) => phone.deviceId === wanted.deviceId || sessionIdOf(phone) === wanted.sessionId,
    )
    if (!phone) throw new Refusal('没有这台手机')
    if (!phone.online) throw new Refusal('手机不在线')
    const sessionId = sessionIdOf(phone)
    const session = assistantOf(this.computer).findOrOpen(sessionId, 'workspace')
    // A title that is already there stays; otherwise 'stock', which has no label, becomes 'Galaxy
    // A15'.
    session.title ||= phone.label ?? phone.name
    return { sessionId, deviceId: phone.deviceId }
  }

  configOf(sessionId: string) {
    this.#expect(sessionId)
    return { reasoningBudget: this.#budgets.get(sessionId) ?? 0 }
  }

  configure(sessionId: string, { reasoningBudget }: { reasoningBudget: number }) {
    const session = this.#expect(sessionId)
    this.#budgets.set(sessionId, reasoningBudget)
    assistantOf(this.computer).changed(session)
    return this.configOf(sessionId)
  }

  #expect(sessionId: string) {
    const session = assistantOf(this.computer).find(sessionId)
    // An ordinary conversation exists too, but no phone yields its id, so it is refused here.
    if (!session || !this.list.some((phone) => sessionIdOf(phone) === sessionId))
      throw new Refusal('没有这个手机会话')
    return session
  }
}

export const phonesOf = stateOf((computer: Computer) => new Phones(computer))
