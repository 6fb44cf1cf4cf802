import type { Controller } from '../controller.ts'

type Name = keyof Controller
type Names = readonly Name[]

/**
 * Which controller takes a call to the app-wide one. Arguments and result pass unchanged; how each way is
 * walked stands in `forwarding.ts`.
 */
export const routes = {
  /** The controller of the primary region. */
  primary: [
    'httpAuth',
    'backgroundSocketUrl',
    'backgroundApiAuth',
    'voiceCallUrl',
    'relayHost',
    'imSend',
    'fetchHosted',
    'listSpeechVoices',
    'synthesizeSpeech',
    'shareCreate',
    'fetchSkillStore',
    'fetchUsage',
    'checkAppUpdate',
    'fetchAppVersions',
  ],
  /** The controller that reaches the selected host. */
  selected: [
    'run',
    'abort',
    'servicesList',
    'serviceStop',
    'serviceLog',
    'servicesClearFinished',
    'taskGet',
    'taskCancel',
    'taskClearFinished',
    'queueList',
    'queueAdd',
    'agentInsert',
    'queuePromote',
    'queueUpdateText',
    'queueCancel',
    'artifactsScan',
    'readHostFile',
    'memoryList',
    'memorySearch',
    'memoryDelete',
    'personaGet',
    'personaSave',
    'channelsList',
    'subscribe',
    'binaryWriteChunk',
    'binaryReadChunk',
    'fetchLocalModels',
    'selectByKey',
    'applySessionModel',
    'setPermissionMode',
    'permissionModeError',
    'setReasoningEffort',
  ],
  /** The controller that reaches the host given first; without one, that of the primary region. */
  owner: [
    'runOn',
    'abortOn',
    'respondPermissionOn',
    'respondQuestionOn',
    'listAttentionOn',
    'getAttentionOn',
    'answerAttentionOn',
    'browserTakeoverOn',
    'subscribeOn',
    'streamOn',
    'createClaude',
    'runClaude',
    'answerClaudePermission',
    'abortClaude',
  ],
  /** The controller that reaches the host of the session given first, else the selected one. */
  scope: [
    'projectWorkspaceState',
    'loadProjectWorkspace',
    'saveProjectWorkspace',
    'reconcileProjectWorkspace',
    'observeProjectWorkspace',
    'getSessionModel',
    'sessionModelPending',
    'sessionModelError',
    'acknowledgeSessionModelError',
    'observeSessionModel',
    'selectSessionModel',
  ],
  /** Every region's controller. */
  regions: ['setClientHints', 'setToken'],
  /** Every controller, the cloud's included. */
  everyone: ['reconnect', 'rearmRuns', 'setTts'],
  /** Listeners that hear every controller, also those that come later. */
  fanIn: [
    'onRun',
    'onBgTasks',
    'onMiniApp',
    'onMiniAppRoom',
    'onLinkRestored',
    'onProjectWorkspacesChanged',
    'onSessionsChanged',
    'onConfigChanged',
    'onAttention',
    'onSessionModelsChanged',
    'watchHost',
  ],
  /** Listeners that hear the primary region only, and move with it. */
  primaryListener: [
    'onIm',
    'onRemoteAssistanceState',
    'onNotebookChanged',
    'onOa',
    'onTables',
    'onDocs',
    'onDrive',
    'onColleagues',
  ],
} as const satisfies Record<string, Names>

/** The place of the argument that names the host; without one the selected host counts. */
export const hostArgument = {
  commandBinary: 4,
  supportsBinaryTransfer: 0,
  uploadImages: 3,
  readImageAttachment: 4,
  uploadVoice: 2,
  transcribeVoice: 2,
  discardVoice: 1,
  hostMaintenance: 1,
  deliverUserMessage: 4,
  deliveryStatus: 3,
  getDefaultModel: 0,
  tasksList: 0,
  taskError: 3,
} as const satisfies Partial<Record<Name, number>>

/** The place of the argument that names the host; without one the selected host's name is filled in. */
export const filledHostArgument = {
  skillsList: 0,
  skillsListPackages: 1,
  skillsDelete: 1,
  skillsSetEnabled: 3,
  skillsInstall: 3,
} as const satisfies Partial<Record<Name, number>>

type Way = 'primary' | 'selected' | 'everyone'

/** Values that stand for those of the controllers: where they are read, and where they are written. */
export const properties = {
  relayUrl: ['primary'],
  mailAccess: ['primary'],
  voiceCallVideoKnown: ['primary'],
  vessoExtraVoices: ['primary'],
  seedVideoVoices: ['primary'],
  voiceCallVideo: ['primary'],
  accountHostedModels: ['primary'],
  hostedModels: ['selected', 'primary'],
  hostedServerDefault: ['primary', 'primary'],
  hostedWithheld: ['primary', 'primary'],
  balance: ['primary', 'primary'],
  isBalanceKnown: ['primary'],
  localModels: ['selected', 'selected'],
  pick: ['selected', 'selected'],
  permissionMode: ['selected', 'selected'],
  reasoningEffort: ['selected', 'selected'],
  chatModel: ['selected', 'selected'],
  ttsVoice: ['primary', 'everyone'],
  ttsPlaybackRate: ['primary', 'everyone'],
  selfHostId: ['primary', 'everyone'],
  sameMachineHostIds: ['primary', 'everyone'],
  onRunNotify: ['primary', 'everyone'],
  onBgTasksChanged: ['primary', 'everyone'],
  onQueueChanged: ['primary', 'everyone'],
  onWsFrame: ['primary', 'everyone'],
  onTcpFrame: ['primary', 'everyone'],
} as const satisfies Partial<Record<Name, readonly [read: Exclude<Way, 'everyone'>, write?: Way]>>

type Routed = (typeof routes)[keyof typeof routes][number]

/** What the app-wide controller offers by handing on. */
export type Forwarded = Pick<
  Controller,
  Routed | keyof typeof hostArgument | keyof typeof filledHostArgument | keyof typeof properties
>
