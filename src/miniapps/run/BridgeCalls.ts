/*
 * Carries out what an app asks for over the bridge. `answer` waits for the relay's leave, picks a
 * handler by the method's name, and the handler checks permission and parameters before it calls
 * the client with the launch's own ids. Failures are thrown as MiniAppError, whose code and
 * message the bridge passes on to the app. Two promises outlive a single call: the pending
 * question for consent, which simultaneous logins share, and the unfinished saves, which the run
 * awaits before it releases the launch.
 */
import type { LaunchParams } from '#shared/miniapps/launchParams.ts'
import { miniAppShareMarkdown, miniAppShareUri, validateShareFields } from '#shared/miniapps/share.ts'
import { isCount, isRecord } from '#shared/records.ts'
import type { MiniAppPermission } from '../records/authorization.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { validateNetworkRequest } from '../records/networkRequest.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import type { Size } from './canvas.ts'

export interface Viewport extends Size {
  orientation: 'portrait' | 'landscape'
}

/** What an app is told of its run. */
export interface MiniAppContext {
  appId: string
  versionId: string
  runId: string
  viewport: Viewport
  locale: 'zh' | 'en'
  launchParams?: LaunchParams
}

export interface CallOptions {
  session: MiniAppLaunch
  /** The app's, which the launch may leave to the directory. */
  name: string
  client: Pick<MiniAppClient, 'login' | 'loginConsent' | 'network' | 'room' | 'storage'>
  /**
   * A function, since viewport and locale may change during the run.
   */
  context: () => MiniAppContext
  /** Settles while the relay allows the run. */
  beforeRequest: () => Promise<void>
  /** Asks the user whether the app may recognise them. */
  confirmLogin: () => Promise<boolean>
  onLoginConsented: () => void
}

const miniAppRoomOps = [
  'create',
  'join',
  'poll',
  'start',
  'move',
  'state',
  'slot',
  'deal',
  'signal',
  'end',
  'leave',
]

/**
 * Other keys that an app sends are left out without an error.
 */
const miniAppRoomParamKeys = [
  'code',
  'seats',
  'turnBased',
  'name',
  'since',
  'payload',
  'value',
  'state',
  'expectedVersion',
  'items',
  'perSeat',
  'remainder',
]

/**
 * From the app's method names to the relay's operations; note that `remove` becomes `delete`.
 */
const storageOps = new Map([
  ['storage.get', 'get'],
  ['storage.set', 'set'],
  ['storage.remove', 'delete'],
])
const longestKey = 120

const permissionNames: Record<MiniAppPermission, string> = {
  login: 'Login',
  multiplayer: 'Multiplayer',
  network: 'Network',
  storage: 'Storage',
}

const invalid = (message: string) => new MiniAppError(message, 'invalid_params')

/** What an app may ask of the phone, and what becomes of it. `signal` ends with the bridge. */
export class BridgeCalls {
  /** The question whether the app may recognise its user, until the relay knows the answer. */
  #consent: Promise<void> | undefined
  /** While the relay hasn't taken all that the app has saved: whoever closes it at once keeps that all the same. */
  saving: Promise<void> | undefined

  constructor(
    private readonly options: CallOptions,
    private readonly signal: AbortSignal,
  ) {}

  answer = async (method: string, params: unknown): Promise<unknown> => {
    const { context, beforeRequest } = this.options
    // Needs neither the relay nor a permission, so it is answered at once.
    if (method === 'context.get') return context()
    await beforeRequest()
    // The bridge may have ended during the wait, and nothing should be started for it then.
    if (this.signal.aborted) throw new MiniAppError('Runtime authorization expired', 'session_expired', 410)
    if (method === 'share.create') return this.#share(params)
    if (method === 'login') return this.#login()
    if (method === 'network.request') return this.#network(params)
    if (method.startsWith('room.')) return this.#room(method.slice('room.'.length), params)
    // Whatever no line above has taken ends here, so unknown methods are refused by the storage
    // handler.
    return this.#storage(method, params)
  }

  #expect(permission: MiniAppPermission) {
    if (!this.options.session.permissions.includes(permission))
      throw new MiniAppError(`${permissionNames[permission]} permission is not granted`, 'permission_denied')
  }

  #share(params: unknown = {}) {
    const { session, name } = this.options
    const fields = validateShareFields(params)
    if (!fields.ok) throw invalid(fields.error)
    const text = JSON.stringify(fields.value)
    // A share is public, so the ids of this launch are searched for in the whole text of the
    // fields, wherever the app has put them.
    if (text.includes(session.launchId) || text.includes(session.bridgeNonce))
      throw invalid('Runtime credentials cannot be included in a public share')
    const { title, description } = session.version.manifest.share ?? {}
    // Later entries win: a field from the checked parameters replaces the manifest's, and an empty
    // manifest title gives way to the app's name.
    const share = {
      appId: session.app.id,
      title: title || name,
      ...(description && { description }),
      ...fields.value,
    }
    return { uri: miniAppShareUri(share), text: miniAppShareMarkdown(share) }
  }

  async #login() {
    this.#expect('login')
    const { client, session } = this.options
    const { launchId, app } = session
    try {
      return await client.login(app.id, launchId, this.signal)
    } catch (error) {
      // Only missing consent leads to the question; other failures go straight to the app.
      if (!(error instanceof MiniAppError) || error.code !== 'login_consent_required') throw error
    }
    // Three logins at once raise one question and share its outcome. It is forgotten once settled,
    // so a login after a refusal asks anew.
    this.#consent ??= this.#askForConsent().finally(() => {
      this.#consent = undefined
    })
    await this.#consent
    return client.login(app.id, launchId, this.signal)
  }

  async #askForConsent() {
    const { client, session, confirmLogin, onLoginConsented } = this.options
    // Declining throws before the relay hears anything, and rejects the logins that wait for this
    // question.
    if (!(await confirmLogin()))
      throw new MiniAppError('The user declined to share their identity', 'login_declined')
    // The relay may store it without an answer, and then it can be taken back.
    onLoginConsented()
    await client.loginConsent(session.app.id, session.launchId, this.signal)
  }

  #network(params: unknown) {
    this.#expect('network')
    const { client, session } = this.options
    // A manifest without origins gives an empty list, not `undefined`, which would switch the
    // origin check off.
    const request = validateNetworkRequest(params, session.version.manifest.networkOrigins ?? [])
    if (!request.ok) throw invalid(request.error)
    return client.network(session.app.id, { launchId: session.launchId, request: request.value }, this.signal)
  }

  #room(op: string, params: unknown) {
    this.#expect('multiplayer')
    if (!miniAppRoomOps.includes(op))
      throw new MiniAppError('Unsupported room operation', 'unsupported_method')
    if (!isRecord(params)) throw invalid('Invalid room parameters')
    const { client, session } = this.options
    // Own properties only, so that nothing inherited is sent on.
    const given = miniAppRoomParamKeys.filter((key) => Object.hasOwn(params, key))
    const fields = Object.fromEntries(given.map((key) => [key, params[key]]))
    // `fields` comes last but can't replace `launchId` or `op`, as neither is among the permitted
    // keys. Keep them out of that list.
    return client.room(session.app.id, { launchId: session.launchId, op, ...fields }, this.signal)
  }

  #storage(method: string, params: unknown) {
    const op = storageOps.get(method)
    if (!op) throw new MiniAppError('Unsupported SDK method', 'unsupported_method')
    this.#expect('storage')
    // Anything but a record counts as having no key and is refused just below.
    const { key, expectedRevision, value } = isRecord(params) ? params : {}
    if (typeof key !== 'string' || !key.trim() || key.length > longestKey)
      throw invalid('Invalid storage key')
    const { client, session } = this.options
    const request: Record<string, unknown> = { launchId: session.launchId, key, op }
    if (op !== 'get') {
      // Writing and removing must name the revision they build on; reading needs none.
      if (!isCount(expectedRevision)) throw invalid('A storage revision is required')
      request.expectedRevision = expectedRevision
    }
    if (op === 'set') {
      // Tests for presence, not content, so `null` can be stored. The cast holds because a valid
      // key was found in `params` above.
      if (!Object.hasOwn(params as object, 'value')) throw invalid('A value is required')
      request.value = value
    }
    if (op === 'get') return client.storage(session.app.id, request, this.signal)
    // Unlike reading, a change gets no abort signal: closing the app must not cut off its last
    // save.
    return this.#save(client.storage(session.app.id, request))
  }

  #save(change: Promise<unknown>) {
    // Each save also waits for those before it, and `allSettled` keeps a failed one from rejecting
    // the chain. Take saves A and B: when A settles, `saving` is already B's promise and stays;
    // only B's end clears it.
    const saving = Promise.allSettled([this.saving, change]).then(() => {
      if (this.saving === saving) this.saving = undefined
    })
    this.saving = saving
    // The app gets its own change back, failure included, not the chain that hides it.
    return change
  }
}
