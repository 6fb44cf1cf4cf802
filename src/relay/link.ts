import type { HostRow } from './frames.ts'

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

/**
 * What the parts of a controller see of each other. The `Controller` is one; a part names the members that it
 * needs (`Pick<ControllerLink, 'command' | 'accountName'>`), so that its tests hand in just those.
 */
export interface ControllerLink {
  readonly conn: Connection | undefined
  readonly key: CryptoKey | undefined
  /** The relay's id of the account, else the user name: what caches and guards compare. */
  accountName(): string
  readonly hosts: readonly HostRow[]
  /** The selected computer. */
  readonly host: string | undefined
  httpAuth(): HttpAuth | null
  hintHeaders(): Record<string, string>
  /** Tells the owner that something of the controller's state changed. */
  changed(): void
  isCloudTarget(host: string): boolean
  linkDown(): boolean
  targetHost(): string
  resolveTarget(host?: string): string
  guardSelf(host: string): string
  command(method: string, params?: object, timeoutMs?: number, host?: string): Promise<unknown>
  commandBinary(method: string, params: object, bytes: Uint8Array, timeoutMs?: number, host?: string): Promise<unknown>
}
