import type { AccountIdentity, AccountSecurity } from '#shared/account/identity.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import type { HostCommand, HostRow } from './socket/frames.ts'

/** Where a controller is connected: the relay's address as it was given, the token, this phone's id. */
export interface Connection {
  url: string
  token: string
  deviceId: string
}

export interface HttpAuth {
  base: string
  token: string
}

/** The account's key and its way to the relay's HTTP API, as they are at each use. */
export interface AccountAccess {
  httpAuth(): HttpAuth | null
  key(): CryptoKey | undefined
}

/** What the user is asked to agree to before anything reaches a model. */
export type AiUse = 'run' | 'queue' | 'insert' | 'deliver' | 'transcribe' | 'claude'

/** A cloud assistant that takes commands over HTTP. A replaced one is another object. */
export interface CloudTarget {
  readonly identity: CloudIdentity
  /** False while the phone has no way to it. */
  readonly isReachable: boolean
  normalize(command: HostCommand): HostCommand
}

/**
 * What the parts of a controller see of each other. The `Controller` is one; a part names the members that it
 * needs (`Pick<ControllerLink, 'command' | 'accountName'>`), so that its tests hand in just those.
 */
export interface ControllerLink {
  readonly conn: Connection | undefined
  readonly key: CryptoKey | undefined
  /** The user's name as signed in with, trimmed and in lower case. */
  username: string
  /** The relay's id of the account, else the user name: what caches and guards compare. */
  accountName(): string
  /** The account's credits, 0 until they are known. */
  balance: number
  isBalanceKnown: boolean
  identity: AccountIdentity | undefined
  authMethods: AccountSecurity | undefined
  readonly hosts: readonly HostRow[]
  /** The selected computer. */
  host: string | undefined
  httpAuth(): HttpAuth | null
  hintHeaders(): Record<string, string>
  /** Tells the owner that something of the controller's state changed. */
  changed(): void
  readonly cloudTargets: ReadonlyMap<string, CloudTarget>
  isCloudTarget(host: string): boolean
  /** Raised by each reset of the hosted catalogue: an answer that was asked for before it is dropped. */
  readonly hostedEpoch: number
  linkDown(): boolean
  targetHost(): string
  resolveTarget(host?: string): string
  guardSelf(host: string): string
  isSelfDevice(host: string): boolean
  /** The id of a new command. */
  nextId(): string
  /** Settles once AI may be used this way; fails when the user declines. */
  aiGate(use: AiUse): Promise<unknown>
  command(method: string, params?: object, timeoutMs?: number, host?: string): Promise<unknown>
  commandBinary(
    method: string,
    params: object,
    bytes: Uint8Array,
    timeoutMs?: number,
    host?: string,
  ): Promise<unknown>
}

/** Through which the members that stand for one host method go. */
export type HostMethodLink = Pick<
  ControllerLink,
  | 'accountName'
  | 'aiGate'
  | 'cloudTargets'
  | 'command'
  | 'commandBinary'
  | 'guardSelf'
  | 'host'
  | 'resolveTarget'
  | 'targetHost'
>

/** Which session a model belongs to; the selected computer when no host is named. */
export interface SessionModelScope {
  host?: string
  world?: World
  sessionId: string
  /** Used for cloud hosts only. */
  colleagueId?: string
}
