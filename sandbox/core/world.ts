/*
 * Holds the state of one sandbox and wires its parts together. Each computer gets callbacks that
 * lead back here, so that its messages and changes go on to the relay together with the computer
 * or account they belong to. Accounts are kept by their lowercase name, and the token checks look
 * into that same map.
 */
import { Computer, type ComputerTraits } from '../computer/computer.ts'
import { Relay } from '../relay/relay.ts'
import { Account } from './account.ts'
import type { Clock } from './clock.ts'
import { Faults } from './faults.ts'
import type { Services } from './subject.ts'
import { Tokens } from './tokens.ts'

const usualComputers: ComputerTraits[] = [
  { device: 'pc-studio', name: 'Studio Mac', version: '3.2.0', platform: 'darwin' },
  { device: 'pc-laptop', name: 'Old ThinkPad', version: '1.5.0', platform: 'win32', old: true },
  {
    device: 'pc-server',
    name: 'build-server',
    version: '3.2.0',
    platform: 'linux',
    client: 'cli',
    online: false,
  },
]

/** Everything that the sandbox knows: accounts with their computers, and the relay between them and their phones. */
export class World {
  readonly accounts = new Map<string, Account>()
  readonly faults = new Faults()
  readonly relay = new Relay(() => this.clock.now())
  /**
   * Has to stand below `accounts`, since fields are set in order. It shares the map, so accounts
   * added later are found too.
   */
  readonly tokens = new Tokens(this.accounts)
  /** The version of the terms in force. */
  consentVersion = '2026-10-21'

  constructor(
    readonly clock: Clock,
    readonly services: Services,
  ) {}

  addAccount(name: string, password: string, computers: readonly ComputerTraits[] = usualComputers) {
    const account = new Account(name.trim().toLowerCase(), password)
    account.consent = { version: this.consentVersion, accepted: true }
    account.signedInAt = this.clock.now()
    // A second account of the same name takes the place of the first.
    this.accounts.set(account.name, account)
    for (const traits of computers) this.addComputer(account, traits)
    return account
  }

  addComputer(account: Account, traits: ComputerTraits) {
    // The callbacks name `computer` itself, so `send` mustn't be called before the constructor has
    // returned.
    const computer: Computer = new Computer(traits, account, this.clock, {
      send: (message) => this.relay.fromHost(computer, message),
      listChanged: () => this.relay.sendHosts(account),
      colleaguesChanged: () => this.relay.push(account, { t: 'colleagues' }),
      attention: (item) => this.tellAttention(account, item),
    })
    account.computers.push(computer)
    return computer
  }

  /** Keeps the record for phones that aren't there now. */
  tellAttention(account: Account, attention: Record<string, unknown>) {
    account.attentions.push(attention)
    this.relay.push(account, { t: 'attention', attention })
  }

  /**
   * Ending the tokens by the account's id lets a later `check` still say that they were good once,
   * though the account is gone from the map.
   */
  removeAccount(account: Account) {
    this.accounts.delete(account.name)
    this.tokens.endAllOf(account)
    this.relay.signOut(account, 'auth')
  }
}
