import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import type { Controller } from '../controller.ts'
import type { MultiNodeController } from '../multiNodeController.ts'

const sameIdentity = (a: CloudIdentity | undefined, b: CloudIdentity) =>
  a?.generation === b.generation && a.workspaceId === b.workspaceId && a.hostDeviceId === b.hostDeviceId

/** A view of the app-wide controller whose calls all go to one cloud host, or fail. */
function view(
  ctl: MultiNodeController,
  identity: CloudIdentity,
  isCurrent: () => boolean,
  serving: () => Controller,
  members: PropertyDescriptorMap = {},
): MultiNodeController {
  const host = identity.hostDeviceId
  const road = (device: string = host) => {
    if (device !== host) throw new Error('云 Nimbra 不能访问电脑')
    if (!isCurrent()) throw new Error('云 Nimbra 身份已变化')
    return serving()
  }
  const bound = {
    get: () => host,
    set() {
      throw new Error('云 Nimbra 不能切换为电脑')
    },
  }
  return Object.create(ctl, {
    boundCloud: { value: identity },
    boundCloudCurrent: { get: isCurrent },
    skillDirectory: { value: ctl },
    host: bound,
    selectedHost: bound,
    owner: { value: road },
    target: { value: road },
    selectHost: {
      value() {
        throw new Error('云 Nimbra 不能切换为电脑')
      },
    },
    watchHost: {
      // Forwarded as usual, `watchHost` would attach to every controller; here it goes to the one
      // that serves this host.
      value: (device: string, handlers: Parameters<Controller['watchHost']>[1]) =>
        road(device).watchHost(device, handlers),
    },
    ...members,
  }) as MultiNodeController
}

/** Binds a view to a cloud assistant without modules. */
export function cloudScope(ctl: MultiNodeController, identity: CloudIdentity): MultiNodeController {
  const { cloud } = ctl
  const noted = cloud.assistant(identity.hostDeviceId)
  if (!noted) throw new Error('云 Nimbra 尚未注册')
  const key = cloud.moduleOwnerKey()
  const registered = () => {
    const client = cloud.assistant(identity.hostDeviceId)
    return sameIdentity(client?.cloudAssistTargets[0], identity) ? client : undefined
  }
  // Once the assistant is gone, the noted controller still answers reads such as `status`. Calls
  // don't get that far, since `road` asks `isCurrent` first.
  const serving = () => registered() ?? noted
  // The controller itself is compared too: when an assistant is removed and another controller
  // registered for it, an old scope stays invalid even if the identity is equal.
  const isCurrent = () => cloud.moduleOwnerKey() === key && registered() === noted
  return view(ctl, identity, isCurrent, serving, {
    status: { get: () => serving().status },
    hosts: { get: () => serving().hosts },
    hostsSeen: { get: () => serving().hostsSeen },
    hostedModels: { get: () => serving().hostedModels },
  })
}

/** Binds a view to one world of a cloud host that offers modules. */
export function moduleScope(
  ctl: MultiNodeController,
  identity: CloudIdentity,
  world: World,
): MultiNodeController {
  const { cloud } = ctl
  const host = identity.hostDeviceId
  const noted = cloud.moduleClient
  if (!noted) throw new Error('云 Nimbra 尚未注册')
  const key = cloud.moduleOwnerKey()
  // Nothing is remembered here: a host that goes offline invalidates the scope only until it is
  // listed online again with the same generation, client and account.
  const isCurrent = () =>
    cloud.moduleOwnerKey() === key &&
    cloud.moduleClient === noted &&
    sameIdentity(cloud.moduleIdentity(host), identity) &&
    cloud.moduleHosts.some(
      (row) => row.device === host && row.online && row.cloudGeneration === identity.generation,
    )
  const scope = view(ctl, identity, isCurrent, () => noted)
  // `world` comes after the caller's parameters and so wins over theirs. It also wins over the
  // 'code' that the module client's own wrappers put first.
  const members = {
    runOn: (device, params, ...more) => scope.owner(device).runOn(device, { ...params, world }, ...more),
    subscribeOn: (device, sessionId, onEvent, options) =>
      scope.owner(device).subscribeOn(device, sessionId, onEvent, { ...options, world }),
    // `device` may be missing, so the scope's `host` is passed on. Being async, this rejects where
    // `runOn` throws at once.
    command: async (method, params, timeoutMs, device) =>
      scope.owner(device).command(method, { ...params, world }, timeoutMs, host),
    commandBinary: async (method, params, bytes, timeoutMs, device) =>
      scope.owner(device).commandBinary(method, { ...params, world }, bytes, timeoutMs, host),
  } satisfies Partial<MultiNodeController>
  for (const [name, value] of Object.entries(members)) Object.defineProperty(scope, name, { value })
  return scope
}

/** The `moduleScope` of a call, which may be the first to ask for the account's cloud hosts. */
export async function callScope(ctl: MultiNodeController, identity: CloudIdentity, world: World) {
  // Noted before the wait, so that a change of account during it is caught; an empty key, which
  // means signed out, is refused as well.
  const key = ctl.cloud.moduleOwnerKey()
  const listed = ctl.moduleHosts.some((row) => row.device === identity.hostDeviceId && row.online)
  if (!listed) await ctl.cloudModuleHosts()
  if (!key || ctl.cloud.moduleOwnerKey() !== key) throw new Error('云 Nimbra 账号已变化')
  const scope = moduleScope(ctl, identity, world)
  // `moduleScope` only needs a module client to exist; whether the host is online with this
  // identity is asked here.
  if (!scope.boundCloudCurrent) throw new Error('云 Nimbra 身份已变化')
  return scope
}
