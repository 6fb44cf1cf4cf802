/*
 * Wires the parts of the mail engine together and holds the engine of the current sign-in. The
 * factory takes its surroundings as arguments, so clock, network, store and plug-in can be
 * replaced, and lets the parts share one account lookup, one directory copy and one set of
 * servers. The accessor fills in the phone's real surroundings, reuses the engine of a sign-in
 * while it isn't over, and releases the previous engine before it makes another. Ending waits for
 * the current engine and then lets go of it.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type Network, network } from '#platform/network.ts'
import { type MailDirectPlugin, mailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { serviceOf } from '#relay/http/signIn.ts'
import type { AccountAccess } from '#relay/link.ts'
import { isLinked, type RelayStatus } from '#relay/socket/RelayConnection.ts'
import type { MailAccountDirectory } from '../accounts/MailAccountDirectory.ts'
import { mailDirectoryOf } from '../accounts/mailDirectoryOf.ts'
import { GraphIndexes, type IndexFolder } from './graph/GraphIndexes.ts'
import { GraphMailBackend } from './graph/GraphMailBackend.ts'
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
import { type FormLook, formLook } from './manual/formLook.ts'
import { ManualReplay } from './manual/ManualReplay.ts'
import { ManualServers } from './manual/ManualServers.ts'
import { type ManualOutbox, manualOutbox } from './manual/manualOutbox.ts'
import { PluginMail } from './PluginMail.ts'

/**
 * Plug-in, directory and scope are functions because their answers may change during an engine's
 * life; they are asked again at each use.
 */
export interface Surroundings {
  directory(): MailAccountDirectory | undefined
  /** The user and the relay; empty while they aren't known. */
  scope(): string
  /** Under this name the phone keeps what the user writes. */
  me: string
  plugin: () => MailDirectPlugin | undefined
  clock: Clock
  network: Pick<Network, 'isDown'>
  store: KeyValueStore
  fetch: typeof fetch
  indexes: IndexFolder
  outbox: ManualOutbox
  handOffs: HandOffs
  look(): FormLook
}

/**
 * One object serves the global function and the engines made here for the app, so a ticket issued
 * by an engine can be taken through that function.
 */
const handOffs = new HandOffs(systemClock)

/** The phone's mail plug-in calls it by this name. */
Object.assign(globalThis, { __tovraTakeMailProfile: handOffs.take })

export function createMailBackend({ clock, scope, handOffs, ...given }: Surroundings): MailEngine {
  const requests = new MailRequests()
  const isOver = () => requests.isOver
  // An engine can be built without a plug-in; the error comes only when a part asks for it.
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
    throw new MailDirectError('MAIL_DIRECTORY_UNAVAILABLE', '邮箱账号目录暂不可用')
  }
  const device = new DeviceAccounts(plugin, scope)
  const servers = new SharedServers(directory)
  // Once the requests are over, the copy no longer writes to the store, so a late answer can't
  // change what is kept there.
  const copy = new DirectoryCopy(given.store, scope, isOver)
  const lookup = new AccountLookup(directory, device, servers, copy)
  const drafts = new MailDrafts(clock, given.store, given.me)
  const manual = { directory, servers, scope, outbox: given.outbox }
  const replay = new ManualReplay(manual)
  const heard = {
    // These closures name the engine before it is assigned. That works as long as nobody calls
    // them while the parts are being constructed; an earlier call would throw a ReferenceError.
    progress: (event: Parameters<MailEngine['emitProgress']>[0]) => engine.emitProgress(event),
    body: (event: Parameters<MailEngine['heardBody']>[0]) => engine.heardBody(event),
  }
  // The directory is looked up at the moment of renewal, so this fails with
  // MAIL_DIRECTORY_UNAVAILABLE if the sign-in has ended meanwhile.
  const renew = (id: string, refused: string) => directory().renewedToken(id, refused)
  const engine: MailEngine = new MailEngine({
    ...{ clock, directory, drafts, requests, lookup, network: given.network, requireApp: plugin },
    listing: new AccountListing({
      ...{ directory, device, servers, copy, lookup, replay: replay.replayEdits },
      forget: (accountId) => void engine.forget(accountId),
    }),
    plugin: new PluginMail(plugin, handOffs, scope, heard, renew),
    graph: new GraphMailBackend({
      ...{ clock, fetch: given.fetch, progress: heard.progress, renew },
      indexes: new GraphIndexes(given.indexes, clock),
    }),
    manual: new ManualServers({
      ...manual,
      ...{ plugin, device, handOffs, isOver, look: given.look },
    }),
  })
  return engine
}

type MailController = LateController & { mailAccess: AccountAccess | undefined; imStatus: RelayStatus }

let current: MailEngine | undefined

const placeFor = perSignIn((ctl: MailController, account, signIn) => ({
  backend: undefined as MailEngine | undefined,
  // An engine that outlives its sign-in gets no directory, and so can't read the accounts of
  // whoever comes next.
  directory: () => (signIn.isCurrent() ? mailDirectoryOf(ctl) : undefined),
  scope() {
    const service = serviceOf(ctl)
    // JSON keeps the two parts apart whatever characters they hold, and lower case gives "Ann" and
    // "ann" the same scope: ["relay","ann"] for a service named relay. Without a service or an
    // account the scope is empty.
    return service && account ? JSON.stringify([service, account.toLowerCase()]) : ''
  },
}))

/** The mail of whoever is signed in: one object until it is released or somebody else comes. */
export function mailBackendOf(ctl: MailController): MailBackend {
  const place = placeFor(ctl)
  if (place.backend && !place.backend.isOver) return place.backend
  // The engine to release may belong to another sign-in, since this variable is shared by all of
  // them while each place remembers only its own.
  current?.release()
  current = createMailBackend({
    ...{ directory: place.directory, scope: place.scope, handOffs, look: formLook },
    me: ctl.account.trim(),
    plugin: mailDirectPlugin,
    clock: systemClock,
    // Some phones take themselves for offline while the relay answers.
    network: { isDown: () => network.isDown() && !isLinked(ctl.imStatus) },
    store: keyValue,
    // The wrapper calls fetch as a plain function; as a method of the surroundings object, a
    // browser's fetch would throw for its wrong receiver.
    fetch: (input, init) => fetch(input, init),
    indexes: graphIndexFolder(),
    outbox: manualOutbox,
  })
  place.backend = current
  return current
}

/** Settles when nobody's mail is at work any more. */
export async function endMailBackend() {
  // The variable is cleared only after the end has settled; if ending fails, the engine stays
  // referenced.
  await current?.end()
  current = undefined
}
