import type { Clock } from '#platform/clock.ts'

export interface SignInResult {
  token?: string
  username?: string
  status?: number
  error?: string
  code?: string
}

/** What keeping a session needs of the app-wide controller. */
interface SessionController {
  readonly status: string
  /** The relay in use, also after it has ended the session. */
  readonly relayUrl: string | undefined
  authProblem: 'password_changed' | undefined
  httpAuth(): { base: string; token: string } | null
  setToken(token: string): void
  login(
    url: string,
    user: string,
    password: string,
    register: boolean,
    options: object,
  ): Promise<SignInResult>
  connectWithKey(
    url: string,
    token: string,
    user: string,
    key: CryptoKey,
    deviceId: string,
    keyText: string,
  ): void
}

interface TokenReply {
  status: number
  token?: string
  code?: string
}

/** Everything that keeping a session reaches outside itself. */
export interface SessionServices {
  ctl: SessionController
  clock: Clock
  defaultRelayUrl(): string
  pickFastestRelay(fallback: string): Promise<string>
  fetchAccountKey(url: string, token: string): Promise<Uint8Array>
  importE2eKey(bytes: Uint8Array): Promise<CryptoKey>
  /** Tells a key that the relay refused for its token from every other failure. */
  refusedKey(error: unknown): { passwordChanged: boolean } | undefined
  /** Whether the key couldn't be fetched for a reason that passes by itself. */
  isOutage(error: unknown): boolean
  ensureStorefrontForHints(url: string): Promise<void>
  loginRequestHints(url: string): object
  refreshToken(auth: { base: string; token: string }): Promise<TokenReply>
  /** Has the relay end a sign-in that came too late to be used. */
  endSignIn(url: string, token: string): void
  logout(keepServer: boolean): void
}
