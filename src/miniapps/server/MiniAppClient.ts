import { type RuntimeAuthorization, validateRuntimeAuthorization } from '../records/authorization.ts'
import { type MiniAppLaunch, readLaunch } from '../records/launch.ts'
import {
  type MiniAppListing,
  type MiniAppPage,
  readListing,
  validateMiniAppDirectory,
} from '../records/listing.ts'
import { invalidResponse, MiniAppError } from '../records/MiniAppError.ts'
import {
  type MiniAppNetworkRequest,
  type MiniAppNetworkResponse,
  validateNetworkResponse,
} from '../records/networkRequest.ts'
import type { MiniAppRequest } from './MiniAppRestProxy.ts'
import { unknownOutcomeError } from './unknownOutcomeError.ts'

/** A request of a running app to its author's server. */
export interface NetworkOrder {
  launchId: string
  request: MiniAppNetworkRequest
}

/** Carries it there; the answer is yet to be checked. */
type NetworkTransport = (appId: string, order: NetworkOrder, signal?: AbortSignal) => Promise<unknown>

/** The lists of the directory: all apps, those the user likes, and those they have made. */
export type MiniAppScope = 'store' | 'favorites' | 'mine'

export interface MiniAppCredentials {
  appSecret: string
}

const api = '/app/miniapps'
const pathOf = (appId: string, rest = '') => `${api}/${encodeURIComponent(appId)}${rest}`
export const launchPath = (appId: string, launchId: string, rest = '') =>
  pathOf(appId, `/launch/${encodeURIComponent(launchId)}${rest}`)

/**
 * What the relay does for small apps and for the people who use them. Everything fails with a `MiniAppError` that says
 * what the relay has said; what a mini app itself has asked for comes back as it is.
 */
export class MiniAppClient {
  constructor(
    private readonly request: MiniAppRequest,
    private readonly transport?: NetworkTransport,
  ) {}

  get = async (id: string, signal?: AbortSignal): Promise<MiniAppListing> => {
    const { app } = await this.request(pathOf(id), { signal })
    const listing = readListing(app)
    if (listing?.id !== id) throw invalidResponse('Invalid miniapp')
    return listing
  }

  list = async (
    scope: MiniAppScope,
    query = '',
    cursor?: string,
    signal?: AbortSignal,
  ): Promise<MiniAppPage> => {
    const search = new URLSearchParams({ scope, query, limit: '40', ...(cursor && { cursor }) })
    return validateMiniAppDirectory(await this.request(`${api}?${search}`, { signal }))
  }

  recent = async (cursor?: string, signal?: AbortSignal): Promise<MiniAppPage> => {
    const search = cursor ? `?${new URLSearchParams({ cursor })}` : ''
    return validateMiniAppDirectory(await this.request(`${api}/recent${search}`, { signal }))
  }

  favorite = async (id: string, on: boolean) => {
    try {
      await this.request(pathOf(id, '/favorite'), { method: on ? 'PUT' : 'DELETE' })
    } catch (failure) {
      // It may be done, and only the answer got lost.
      const app = await this.get(id).catch(() => undefined)
      if (app?.favorite !== on) throw failure
    }
  }

  /** Nothing stops this one either: only a launch that is known can be given back. */
  launch = async (id: string): Promise<MiniAppLaunch> =>
    readLaunch(await this.request(pathOf(id, '/launch'), { method: 'POST' }), id)

  /** Nothing stops this one: a launch that nobody uses must not go on. */
  release = async (id: string, launchId: string) => {
    await this.request(launchPath(id, launchId), { method: 'DELETE' })
  }

  renew = async (id: string, launchId: string, signal?: AbortSignal) => {
    const reply = await this.request(launchPath(id, launchId, '/renew'), { method: 'POST', signal })
    const { expiresAt } = reply
    if (typeof expiresAt !== 'number') throw invalidResponse('Invalid miniapp renewal')
    return { expiresAt }
  }

  authorize = async (id: string, launchId: string, signal?: AbortSignal): Promise<RuntimeAuthorization> => {
    const path = launchPath(id, launchId, '/authorize')
    const { authorization } = await this.request(path, { method: 'POST', body: {}, signal })
    const { value } = validateRuntimeAuthorization(authorization)
    if (value?.appId !== id || value.launchId !== launchId)
      throw invalidResponse('Invalid runtime authorization')
    return value
  }

  /** The answer is for the app, a code that its author's server can exchange. */
  login = (id: string, launchId: string, signal?: AbortSignal): Promise<unknown> =>
    this.request(pathOf(id, '/login'), { method: 'POST', body: { launchId }, signal })

  /** The user agrees that the app may recognise them. */
  loginConsent = async (id: string, launchId: string, signal?: AbortSignal) => {
    await this.request(pathOf(id, '/login/consent'), { method: 'POST', body: { launchId }, signal })
  }

  /** What is asked for twice is done once; the second answer tells what the first one didn't. */
  revokeLogin = async (id: string, signal?: AbortSignal) => {
    const revoke = () => this.request(pathOf(id, '/login/consent'), { method: 'DELETE', signal })
    await revoke().catch(revoke)
  }

  credentials = async (id: string, signal?: AbortSignal) =>
    readCredentials(await this.request(pathOf(id, '/credentials'), { signal }))

  /** The old secret ends with this; when no answer comes, nobody knows whether it has. */
  rotateCredentials = async (id: string, signal?: AbortSignal) =>
    readCredentials(
      await this.request(pathOf(id, '/credentials/rotate'), { method: 'POST', body: {}, signal }),
    )

  storage = (id: string, body: object, signal?: AbortSignal): Promise<unknown> =>
    this.request(pathOf(id, '/storage'), { method: 'POST', body, signal })

  room = (id: string, body: object, signal?: AbortSignal): Promise<unknown> =>
    this.request(pathOf(id, '/room'), { method: 'POST', body, signal })

  network = async (
    id: string,
    order: NetworkOrder,
    signal?: AbortSignal,
  ): Promise<MiniAppNetworkResponse> => {
    if (!this.transport)
      throw new MiniAppError(
        "This client cannot securely connect to the author's service. Open this miniapp in an updated desktop or mobile app.",
        'network_unsupported',
      )
    try {
      const receipt = validateNetworkResponse(await this.transport(id, order, signal))
      if (!receipt.ok) throw invalidResponse('Invalid network response')
      return receipt.value
    } catch (error) {
      throw unknownOutcomeError(error)
    }
  }
}

function readCredentials({ appSecret }: Record<string, unknown>): MiniAppCredentials {
  if (typeof appSecret !== 'string' || !appSecret) throw invalidResponse('Invalid miniapp credentials')
  return { appSecret }
}
