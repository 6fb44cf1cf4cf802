/*
 * Fills the prototype of one empty class while the module loads, from two tables of names and from
 * the functions in hostMethods. A call to a listed method runs on the part that holds it, a listed
 * field is read from and written to its part, and a host method gets the controller itself as its
 * link. No values are copied here: a part is looked up at the moment of use, so an instance must
 * have its parts before a listed member is touched. The types are derived from the same tables, so
 * a name added there appears both on the prototype and to the compiler.
 */
import type { CloudTargets } from './cloud/targets.ts'
import type { HostTargets } from './hosts/HostTargets.ts'
import { type HostMethods, hostMethods } from './hosts/hostMethods.ts'
import type { TaskLists } from './hosts/TaskLists.ts'
import type { HostMethodLink } from './link.ts'
import type { HostCommands } from './socket/HostCommands.ts'
import type { HostNotices } from './socket/HostNotices.ts'
import type { HostStreams } from './socket/HostStreams.ts'
import type { ImSends } from './socket/ImSends.ts'
import type { RelayConnection } from './socket/RelayConnection.ts'
import type { StateParts } from './stateParts.ts'

export interface ControllerParts extends StateParts {
  cloud: CloudTargets
  commands: HostCommands
  connection: RelayConnection
  imSends: ImSends
  notices: HostNotices
  streams: HostStreams
  targets: HostTargets
  tasks: TaskLists
}

/** The methods of its parts that a controller offers as its own. */
const methods = {
  cloud: [
    'clearCloudSession',
    'cloudModuleHosts',
    'discoverCloudModules',
    'registerCloudTarget',
    'removeCloudTarget',
  ],
  commands: ['command', 'commandBinary', 'timeoutReason'],
  hosted: ['fetchHosted'],
  imSends: ['imSend'],
  notices: ['watchHost'],
  picks: ['applySessionModel', 'ensurePick', 'fetchLocalModels', 'selectByKey', 'selectHost'],
  projects: [
    'loadProjectWorkspace',
    'observeProjectWorkspace',
    'onProjectWorkspacesChanged',
    'projectHost',
    'projectWorkspaceState',
    'reconcileProjectWorkspace',
    'saveProjectWorkspace',
  ],
  reads: ['checkAppUpdate', 'fetchAppVersions', 'fetchSkillStore', 'fetchUsage'],
  sessionModels: [
    'acknowledgeSessionModelError',
    'describeModel',
    'getDefaultModel',
    'getSessionModel',
    'observeSessionModel',
    'onSessionModelsChanged',
    'selectSessionModel',
    'sessionModelError',
    'sessionModelPending',
    'waitForModelSaves',
  ],
  settings: ['permissionModeError', 'setChatModel', 'setPermissionMode', 'setReasoningEffort'],
  speech: ['listSpeechVoices', 'setTts', 'synthesizeSpeech'],
  streams: [
    'abort',
    'abortClaude',
    'abortOn',
    'answerClaudePermission',
    'createClaude',
    'run',
    'runClaude',
    'runOn',
    'streamOn',
    'subscribe',
    'subscribeOn',
  ],
  targets: [
    'guardSelf',
    'hasSelfIds',
    'isSelfDevice',
    'resolveTarget',
    'supportsBinaryTransfer',
    'targetHost',
  ],
  tasks: ['tasksList'],
} as const satisfies NamesOf<ControllerParts>

/** What a controller shows of its parts' state, and lets its owner set. */
const fields = {
  cloud: ['cloudAssistTargets', 'cloudTargets'],
  connection: ['status'],
  hosted: [
    'accountHostedModels',
    'hostedModels',
    'hostedServerDefault',
    'hostedWithheld',
    'seedVideoVoices',
    'vessoExtraVoices',
    'voiceCallVideo',
    'voiceCallVideoKnown',
  ],
  picks: ['localModels', 'pick'],
  settings: ['chatModel', 'permissionMode', 'reasoningEffort'],
  speech: ['ttsPlaybackRate', 'ttsVoice'],
  targets: ['sameMachineHostIds', 'selfHostId'],
} as const satisfies NamesOf<ControllerParts>

/**
 * Checked through "satisfies": a name that the part lacks fails to compile, while "as const" keeps
 * the literal names that Offered needs.
 */
type NamesOf<Parts> = { [Part in keyof Parts]?: readonly (keyof Parts[Part])[] }

/**
 * Turns A | B into A & B: each member of the union becomes the parameter of a function, and the
 * one parameter type inferred for all those functions is their intersection.
 */
type Intersection<Union> = (Union extends unknown ? (value: Union) => void : never) extends (
  value: infer All,
) => void
  ? All
  : never

/**
 * Picks the listed names from each part and joins the picks, so that run of the streams and setTts
 * of the speech part end up on one type.
 */
type Offered<Names extends NamesOf<ControllerParts>> = Intersection<
  {
    [Part in keyof Names & keyof ControllerParts]: Pick<
      ControllerParts[Part],
      Names[Part] extends readonly (infer Name)[] ? Name & keyof ControllerParts[Part] : never
    >
  }[keyof Names & keyof ControllerParts]
>

interface Owner extends HostMethodLink {
  readonly parts: Record<string, Record<string, unknown>>
}

type Call = (this: unknown, ...args: unknown[]) => unknown

/** A controller's members that only hand over to one of its parts, or stand for one method of a host. */
export const DelegatingController = class {} as unknown as abstract new () => Offered<typeof methods> &
  Offered<typeof fields> &
  HostMethods

/**
 * The descriptors leave out "configurable", which makes it false: a name that stands in two tables
 * throws a TypeError while the module loads, instead of one part silently hiding the other.
 */
const define = (name: string, descriptor: PropertyDescriptor & ThisType<Owner>) =>
  Object.defineProperty(DelegatingController.prototype, name, descriptor)

for (const [part, names] of Object.entries(methods)) {
  for (const name of names) {
    define(name, {
      value(...args: unknown[]) {
        const owner = this.parts[part]!
        // The part must be "this" here, not the controller, or a method that reads its private
        // fields, as fetchHosted does, would throw.
        return (owner[name] as Call).apply(owner, args)
      },
    })
  }
}

for (const [part, names] of Object.entries(fields)) {
  for (const name of names) {
    define(name, {
      get() {
        return this.parts[part]![name]
      },
      // Writes through to the part, so its own methods see the new value; with a getter alone the
      // assignment would throw.
      set(value) {
        this.parts[part]![name] = value
      },
    })
  }
}

// These functions belong to no part: they take the link as first argument, and the controller
// passes itself.
for (const [name, method] of Object.entries(hostMethods)) {
  define(name, {
    value(...args: unknown[]) {
      return (method as (link: HostMethodLink, ...args: unknown[]) => unknown)(this, ...args)
    },
  })
}
