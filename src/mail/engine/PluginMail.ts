/*
 * Hands mail requests to the native plug-in and turns its answers into those the app expects. A
 * request first makes sure of the event listeners, then checks that it is still wanted, and runs
 * inside a hand-off that may add an import ticket. When an access token is refused, a new one is
 * fetched and the request runs once more. The listeners are shared by all requests of this object.
 */
import type { MailDirectEvents, MailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import type { HandOffs } from './HandOffs.ts'
import type { FoundAccount } from './lookup/AccountLookup.ts'
import { mailCodeOf, staleError } from './MailDirectError.ts'
import type { MailRequest, MailRoute, RemoteMethod } from './MailRoute.ts'
import { readPluginAnswer } from './readPluginAnswers.ts'

interface Heard {
  progress(event: MailDirectEvents['syncProgress']): void
  body(event: MailDirectEvents['messageReady']): void
}

/**
 * Falsy unless the account uses OAuth and has a credential; `execute` then has nothing to renew
 * and passes the error on.
 */
const tokenOf = ({ account, secret }: FoundAccount) =>
  account.authMethod === 'oauth2' && secret && 'credential' in secret && secret.credential

/** Mail over the phone's own connections. */
export class PluginMail implements MailRoute {
  #listening: Promise<{ remove(): Promise<void> }[]> | undefined

  constructor(
    private readonly plugin: () => MailDirectPlugin,
    private readonly handOffs: HandOffs,
    private readonly scope: () => string,
    private readonly heard: Heard,
    /** A new access token in place of one that was refused. */
    private readonly renew: (accountId: string, refused: string) => Promise<string>,
  ) {}

  async execute<Method extends RemoteMethod>(request: MailRequest<Method>) {
    const { found, method } = request
    try {
      return await this.#execute(request)
    } catch (error) {
      // A refused send is reported, not repeated.
      const refused = mailCodeOf(error) === 'AUTH_FAILED' && method !== 'mail.send' && tokenOf(found)
      if (!refused) throw error
      // By a phone's clock that is slow, a token that has ended is still good.
      const credential = await this.renew(found.account.id, refused)
      // Calls the inner method, so that a second refusal goes to the caller. The request id stays
      // the same, so `cancel` still names the right request.
      return this.#execute({ ...request, found: { ...found, secret: { credential } } })
    }
  }

  async #execute<Method extends RemoteMethod>(request: MailRequest<Method>) {
    const { requestId, method, found, params, isCurrent } = request
    const { account, secret } = found
    const plugin = this.plugin()
    const scope = this.scope()
    await this.#listen()
    // The plug-in can't cancel what it hasn't heard of.
    if (!isCurrent()) throw staleError('Mail account changed; stale request discarded')
    const receiver = { scope, accountId: account.id, isCurrent }
    // Spreading a false or missing value adds nothing: with neither a device profile nor a ticket,
    // the plug-in gets no scope.
    const answer = await this.handOffs.withProfileHandoff(secret, receiver, (importTicket) =>
      plugin.execute({
        ...{ requestId, method, account, params },
        ...((account.deviceProfile || importTicket) && { scope }),
        ...(importTicket && { importTicket }),
      }),
    )
    return readPluginAnswer(method, answer)
  }

  #listen() {
    const plugin = this.plugin()
    // The promise is kept before it settles, so requests that start together share one
    // registration and no event is heard twice.
    this.#listening ??= Promise.all([
      plugin.addListener('syncProgress', this.heard.progress),
      plugin.addListener('messageReady', this.heard.body),
    ])
    return this.#listening
  }

  cancel(requestId: string) {
    // Nobody waits for this, so a failure is swallowed and not left as an unhandled rejection.
    this.plugin()
      .cancel({ requestId })
      .catch(() => {})
  }

  async release(accountId: string | undefined, clear: boolean) {
    // At once, before the next one to use the plug-in asks for anything.
    await this.plugin().release({ ...(accountId !== undefined && { accountId }), clear })
    const listening = accountId === undefined ? this.#listening : undefined
    for (const handle of (await listening) ?? []) await handle.remove()
  }
}
