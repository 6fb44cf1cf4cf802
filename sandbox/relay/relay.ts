import type { Computer } from '../computer/computer.ts'
import type { Account } from '../core/account.ts'
import { seal } from '../core/cipher.ts'
import { noteNews } from '../core/lag.ts'
import { signInOf } from '../core/tokens.ts'
import { disturbanceOf, type Frame, type Phone } from './phone.ts'

export const regions = ['cn', 'intl'] as const
export type RegionId = (typeof regions)[number]

/** The region on which every computer is; the other one knows the accounts only. */
export const computersRegion: RegionId = 'cn'

/** Carries frames between the phones and the computers of each account. */
export class Relay {
  readonly #phones = new Set<Phone>()

  constructor(private readonly now: () => number) {}

  join(phone: Phone) {
    this.#phones.add(phone)
  }

  leave(phone: Phone) {
    this.#phones.delete(phone)
  }

  phonesOf(account: Account, region?: RegionId) {
    return [...this.#phones].filter(
      (phone) => phone.account === account && (!region || phone.region === region),
    )
  }

  /** To every phone of the account, in both regions or only in the one where something happened. */
  push(account: Account, frame: Frame, region?: RegionId) {
    noteNews(account, this.now())
    for (const phone of this.phonesOf(account, region)) phone.send(frame)
  }

  sendHosts(account: Account) {
    if (account.approval === 'approved')
      for (const phone of this.phonesOf(account)) phone.send(hostsFrame(phone))
  }

  /** A message of a computer: a reply, an event or a notice. */
  fromHost(computer: Computer, message: Record<string, unknown>, bytes?: Uint8Array) {
    const phones = this.phonesOf(computer.account, computersRegion)
    if (phones.length === 0 || !computer.online) return
    const payload = seal(computer.account.key, { message, ...(bytes && { bytes }) })
    for (const phone of phones) phone.send({ t: 'from-host', host: computer.device, payload })
  }

  /** Breaks off the account's sockets, and new ones for some time. */
  cut(account: Account, until: number) {
    disturbanceOf(account).downUntil = until
    for (const phone of this.phonesOf(account)) phone.cut()
  }

  /** Tells the account's phones that their token no longer counts, save the one that has sent `spared`. */
  signOut(account: Account, code: 'auth' | 'password_changed', spared = '') {
    for (const phone of this.phonesOf(account))
      if (signInOf(phone.token) !== signInOf(spared)) phone.signOut(code)
  }
}

/** The account's computers as its phones get them. */
export const hostRows = ({ computers }: Account) =>
  computers.map(({ device, name, online, version, platform, client }) => ({
    device,
    name,
    online,
    version,
    platform,
    client,
  }))

export const hostsFrame = ({ account, region }: Phone): Frame => ({
  t: 'hosts',
  hosts: region === computersRegion ? hostRows(account) : [],
})
