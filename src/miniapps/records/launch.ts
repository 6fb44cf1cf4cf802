import { definedFields } from '#shared/definedFields.ts'
import { isRecord } from '#shared/records.ts'
import { parseUrl } from '#shared/text/links.ts'
import { type MiniAppLayout, type MiniAppListing, readLayout, readOptionalFacts } from './listing.ts'
import { invalidResponse } from './MiniAppError.ts'
import { validateNetworkOrigins } from './networkOrigins.ts'

/** What an app's version says of itself. */
interface MiniAppManifest extends MiniAppLayout {
  /** The servers of its author that it may ask, sorted. None when the relay names one that no app may have. */
  networkOrigins?: string[]
  /** For people: "1.4". */
  version?: string
}

/** One run of one app. */
export interface MiniAppLaunch {
  launchId: string
  /** By it the app's frame proves that it belongs to this launch. */
  bridgeNonce: string
  entryUrl: string
  /** The relay may leave out what the listing has told already. */
  app: { id: string } & Partial<MiniAppListing>
  version: { id: string; manifest: MiniAppManifest }
  permissions: string[]
  expiresAt: number
  loginConsented?: boolean
}

/** Where the relay serves the pages of apps, over https or from this very machine. */
function isRuntimeEntryUrl(text: unknown): text is string {
  const url = typeof text === 'string' ? parseUrl(text) : undefined
  if (!url || url.username || url.password || url.hash) return false
  const isSafe =
    url.protocol === 'https:' ||
    (url.protocol === 'http:' && ['localhost', '127.0.0.1', '[::1]'].includes(url.hostname))
  return isSafe && /^\/app\/miniapp-runtime\/[\w-]+\//.test(url.pathname)
}

const readManifest = (manifest: Record<string, unknown>): MiniAppManifest =>
  definedFields({
    ...readLayout(manifest),
    networkOrigins: validateNetworkOrigins(manifest.networkOrigins).value,
    version: typeof manifest.version === 'string' ? manifest.version : undefined,
  })

/** Fails with "invalid_response" unless the reply launches the app that was asked for. */
export function readLaunch(reply: unknown, appId: string): MiniAppLaunch {
  const invalid = invalidResponse('Invalid miniapp launch')
  if (!isRecord(reply)) throw invalid
  const { launchId, bridgeNonce, entryUrl, app, version, permissions, expiresAt, loginConsented } = reply
  if (typeof launchId !== 'string' || !isRuntimeEntryUrl(entryUrl)) throw invalid
  if (typeof bridgeNonce !== 'string' || !/^[\w-]{32,128}$/.test(bridgeNonce)) throw invalid
  if (!isRecord(app) || app.id !== appId) throw invalid
  if (!isRecord(version) || !isRecord(version.manifest) || typeof version.id !== 'string') throw invalid
  if (!Array.isArray(permissions) || !permissions.every((one) => typeof one === 'string')) throw invalid
  if (typeof expiresAt !== 'number') throw invalid
  return {
    ...{ launchId, bridgeNonce, entryUrl, permissions, expiresAt },
    app: {
      id: appId,
      ...(typeof app.name === 'string' && { name: app.name }),
      ...(typeof app.favorite === 'boolean' && { favorite: app.favorite }),
      ...(typeof app.available === 'boolean' && { available: app.available }),
      ...readOptionalFacts(app),
    },
    version: { id: version.id, manifest: readManifest(version.manifest) },
    ...(typeof loginConsented === 'boolean' && { loginConsented }),
  }
}
