import { currentLocale } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type MailDirectPlugin, mailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { serviceOf } from '#relay/http/signIn.ts'
import type { AccountAccess } from '#relay/link.ts'
import { currentThemeColors } from '#ui/theme/themes.ts'
import type { MailAccountDirectory } from '../accounts/MailAccountDirectory.ts'
import { mailDirectoryOf } from '../accounts/mailDirectoryOf.ts'
import { GraphIndexes, type IndexFolder } from './graph/GraphIndexes.ts'
import { GraphMail } from './graph/GraphMail.ts'
import { graphIndexFolder } from './graph/indexFolder.ts'
import { HandOffs } from './HandOffs.ts'
import { AccountListing } from './lookup/AccountListing.ts'
import { AccountLookup } from './lookup/AccountLookup.ts'
import { DeviceAccounts } from './lookup/DeviceAccounts.ts'
import { DirectoryCopy } from './lookup/DirectoryCopy.ts'
import { SharedServers } from './lookup/SharedServers.ts'
import type { MailBackend } from './MailBackend.ts'
import { MailDirectError } from './MailDirectError.ts'
import { MailDrafts } from './MailDrafts.ts'
import { MailEngine } from './MailEngine.ts'
import { MailRequests } from './MailRequests.ts'
import { ManualReplay } from './manual/ManualReplay.ts'
import { ManualServers } from './manual/ManualServers.ts'
import { type ManualOutbox, manualOutbox } from './manual/manualOutbox.ts'
import { PluginMail } from './PluginMail.ts'

export interface Surroundings {
  directory(): MailAccountDirectory | undefined
  /** The user and the relay; empty while they aren't known. */
  scope(): string
  plugin: () => MailDirectPlugin | undefined
  clock: Clock
  store: KeyValueStore
  fetch: typeof fetch
  indexes: IndexFolder
  outbox: ManualOutbox
  handOffs: HandOffs
}

const handOffs = new HandOffs(systemClock)

/** The phone's mail plug-in calls it by this name. */
Object.assign(globalThis, { __tovraTakeMailProfile: handOffs.take })

export function createMailBackend({ clock, scope, outbox, ...given }: Surroundings): MailEngine {
  const requests = new MailRequests()
  const isOver = () => requests.isOver
  const plugin = () => {
    const found = given.plugin()
    if (found) return found
    throw new MailDirectError(
      'MAIL_DIRECT_UNSUPPORTED',
      'Current-device mail requires the Android or iOS app; browser/PWA has no raw TCP mail channel',
    )
  }
  const directory = () => {
    const found = given.directory()
    if (found) return found
    throw new MailDirectError('MAIL_DIRECTORY_UNAVAILABLE', 'Mail account directory is unavailable')
  }
  const device = new DeviceAccounts(plugin, scope)
  const servers = new SharedServers(directory)
  const copy = new DirectoryCopy(given.store, scope, isOver)
  const lookup = new AccountLookup(directory, device, servers, copy)
  const replay = new ManualReplay({ directory, servers, outbox, scope })
  const look = () => ({ locale: currentLocale(), ...palette() })
  const heard = {
    progress: (event: Parameters<MailEngine['heardProgress']>[0]) => engine.heardProgress(event),
    body: (event: Parameters<MailEngine['heardBody']>[0]) => engine.heardBody(event),
  }
  const engine: MailEngine = new MailEngine({
    ...{ clock, directory, requests, lookup, requireApp: plugin },
    drafts: new MailDrafts(clock),
    listing: new AccountListing({ directory, device, servers, copy, lookup, replay: replay.run }),
    plugin: new PluginMail(plugin, given.handOffs, scope, heard),
    graph: new GraphMail({
      ...{ clock, fetch: given.fetch, progress: heard.progress },
      indexes: new GraphIndexes(given.indexes, clock),
    }),
    manual: new ManualServers({
      ...{ plugin, directory, device, servers, outbox, scope, isOver, look, handOffs: given.handOffs },
    }),
  })
  return engine
}

/** The theme's colours for the phone's own form. */
function palette() {
  const {
    background: bg,
    surface: card,
    text: ink,
    textDim: dim,
    border: edge,
    accent,
  } = currentThemeColors()
  const colors = Object.entries({ bg, card, ink, dim, edge, accent })
  const known = colors.filter(([, color]) => /^#[\da-f]{6}$/i.test(color))
  return known.length ? { palette: Object.fromEntries(known) } : {}
}

type MailController = LateController & { mailAccess: AccountAccess | undefined }

let current: { signIn: object; backend: MailEngine } | undefined

/** The mail of whoever is signed in: one object until it is released or somebody else comes. */
export function mailBackendOf(ctl: MailController): MailBackend {
  const signIn = signedInTo(ctl)
  if (current?.signIn === signIn && !current.backend.isOver) return current.backend
  current?.backend.release()
  const backend = createMailBackend({
    directory: () => (signIn.isCurrent() ? mailDirectoryOf(ctl) : undefined),
    scope() {
      const service = serviceOf(ctl)
      return service && signIn.me ? JSON.stringify([service, signIn.me.toLowerCase()]) : ''
    },
    plugin: mailDirectPlugin,
    clock: systemClock,
    store: keyValue,
    fetch: (input, init) => fetch(input, init),
    indexes: graphIndexFolder(),
    outbox: manualOutbox,
    handOffs,
  })
  current = { signIn, backend }
  return backend
}

/** Ends the mail of somebody who has signed out, and deletes what the phone has of it. */
export const releaseAllMailBackends = () => current?.backend.release(undefined, true)
