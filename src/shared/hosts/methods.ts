/*
 * Names the methods that can be asked of a computer or of an assistant in the cloud, and groups
 * them by the world that a command must carry. Small lists are spread into two shared ones, and
 * these into three sets, which the check of cloud commands looks up. The functions at the end
 * judge a command by its method and parameters, for what a list of names can't tell. A list must
 * stand above the ones that spread it, since a constant can't be read before its line has run.
 */
import { isRecord } from '../records.ts'

/** What a voice call asks of a computer; see `isCallCommand` for the others. */
const callCommandMethods: readonly string[] = [
  'call.lease',
  'call.briefing',
  'call.recordDir',
  'call.saveRecord',
  'agent.withdrawDelivery',
]

/**
 * In none of the sets below: the cloud check lets these through when isBrowserViewerTarget accepts
 * their parameters.
 */
export const browserViewerMethods: readonly string[] = [
  'browser.viewer.open',
  'browser.viewer.frame',
  'browser.viewer.input',
  'browser.viewer.release',
  'browser.viewer.complete',
  'browser.viewer.video',
]

/**
 * Reaches the sets through withOrWithoutCodeWorld, so a cloud command for a terminal may name
 * either world or none.
 */
const terminalMethods: readonly string[] = [
  'terminal.open',
  'terminal.attach',
  'terminal.input',
  'terminal.resize',
  'terminal.close',
]

const fileEditMethods: readonly string[] = [
  'fs.createFile',
  'fs.rename',
  'fs.move',
  'fs.copy',
  'fs.readText',
  'fs.writeText',
]

/**
 * Spread into anyWorldMethods alone, so the cloud refuses these with the code world.
 */
const channelMethods: readonly string[] = [
  'channels.list',
  'channels.listOutcome',
  'channels.bind',
  'channels.bindToken',
  'channels.bindApp',
  'channels.setEnabled',
  'channels.disconnect',
  'channels.allowAdd',
  'channels.allowRemove',
]

/**
 * Part of codeWorldMethods but not of anyWorldMethods; the workspace check asks this list
 * separately, and takes them with the workspace world or with none.
 */
export const attentionMethods: readonly string[] = ['attention.list', 'attention.get', 'attention.answer']

/**
 * The shared lists below name these five on their own and don't spread this one, so a change here
 * leaves what the cloud takes as it is.
 */
export const codeSkillMethods: readonly string[] = [
  'skills.list',
  'skills.storeCatalog',
  'skills.setEnabled',
  'skills.install',
  'skills.delete',
]

/**
 * Spread into codeWorldMethods alone: a cloud command for one of these must name the code world.
 */
export const knowledgeBaseMethods: readonly string[] = [
  'kb.list',
  'kb.create',
  'kb.rename',
  'kb.delete',
  'kb.docs',
  'kb.docAdd',
  'kb.docOriginal',
  'kb.docDelete',
  'kb.prepareEnv',
  'kb.docRetry',
  'kb.docOcr',
  'kb.qaList',
  'kb.qaAdd',
  'kb.qaUpdate',
  'kb.qaDelete',
  'kb.search',
  'kb.semantic',
  'kb.embedStatus',
]

/**
 * Goes into inEitherNamedWorld, so an upload to the cloud must name its world at every step, from
 * begin to finish.
 */
const imageUploadMethods: readonly string[] = [
  'image.upload.begin',
  'image.upload.chunk',
  'image.upload.finish',
  'image.upload.status',
  'image.upload.abort',
  'image.readChunk',
]

/** Methods that take uploaded images by reference, each with the method that takes their bytes. */
const imageRefMethods = {
  'agent.runWithImageRefs': 'agent.run',
  'agent.insertWithImageRefs': 'agent.deliverUserMessageWithImages',
  'queue.addWithImageRefs': 'queue.add',
} as const

/** Besides `colleagues.migration`, the only ones whose command to a cloud assistant may name a colleague. */
export const colleagueScopedMethods: readonly string[] = [
  'agent.subscribe',
  'queue.list',
  'session.setModel',
  'skills.listPackages',
]

/**
 * The actions of colleagues.mobility; the next list has those of colleagues.migration. They have
 * no entry in common, so 'begin' sent to colleagues.mobility is refused.
 */
export const colleagueMobilityActions: readonly string[] = [
  'migration.start',
  'migration.status',
  'migration.cancel',
]

export const colleagueMigrationActions: readonly string[] = [
  'capabilities',
  'begin',
  'chunk',
  'status',
  'install',
  'activate',
  'abort',
]

/**
 * Goes into anyWorldMethods and codeWorldMethods, so the world may be missing, "workspace" or
 * "code". A method added here needs to make sense in all three cases.
 */
const withOrWithoutCodeWorld = [
  'system.info',
  'notices.subscribe',
  'config.get',
  'config.setTts',
  'permission.set',
  'fs.list',
  'fs.read',
  'fs.write',
  'fs.stat',
  'fs.readChunk',
  'fs.writeChunk',
  'fs.mkdir',
  'fs.delete',
  ...fileEditMethods,
  'media.read',
  'artifacts.scan',
  'audio.upload.begin',
  'audio.upload.chunk',
  'audio.upload.finish',
  'audio.transcribe',
  'audio.discard',
  'tasks.list',
  'tasks.get',
  'tasks.error',
  'tasks.cancel',
  'tasks.clearFinished',
  'services.list',
  'services.stop',
  'services.log',
  'services.clearFinished',
  ...terminalMethods,
  'skills.list',
  'skills.setEnabled',
  'skills.install',
  'skills.delete',
]

/**
 * Goes into workspaceWorldMethods and codeWorldMethods, but not into anyWorldMethods, so the world
 * can't be left out: agent.run with only a sessionId is refused. The keys of imageRefMethods are
 * spread in, so a new pair there is taken without a change here.
 */
const inEitherNamedWorld = [
  'skills.storeCatalog',
  'skills.listPackages',
  ...imageUploadMethods,
  ...Object.keys(imageRefMethods),
  'sessions.list',
  'sessions.get',
  'sessions.block',
  'sessions.setPinned',
  'sessions.clearTodos',
  'sessions.newTopic',
  'sessions.lastTexts',
  'sessions.archive',
  'sessions.delete',
  'sessions.fork',
  'sessions.suggestionContext',
  'session.setModel',
  'agent.run',
  'agent.compact',
  'agent.runningSessions',
  'agent.status',
  'agent.subscribe',
  'agent.deliver',
  'agent.insert',
  'agent.deliverUserMessage',
  'agent.deliverUserMessageWithImages',
  'agent.deliveryStatus',
  'agent.permission',
  'agent.answer',
  'agent.abort',
  ...callCommandMethods,
  'queue.list',
  'queue.add',
  'queue.shift',
  'queue.cancel',
  'queue.promote',
  'queue.updateText',
  'queue.resume',
  'queue.pause',
]

/** What an assistant in the cloud takes with the workspace world or with none. */
export const anyWorldMethods: ReadonlySet<string> = new Set([
  ...withOrWithoutCodeWorld,
  'workspace.setModel',
  'memory.list',
  'memory.search',
  'memory.delete',
  'persona.get',
  'persona.save',
  ...channelMethods,
  'preview.detect',
  'http.request',
  'http.readChunk',
  'ws.open',
  'ws.send',
  'ws.close',
])

/** What it takes only with the workspace world. */
export const workspaceWorldMethods: ReadonlySet<string> = new Set([
  ...inEitherNamedWorld,
  'skills.listDetailed',
  'skills.get',
  'skills.save',
  'skills.import',
  'memory.clear',
  'memory.reindex',
  'memory.export',
  'memory.import',
  'persona.default',
  'sessions.search',
  'workspace.meeting.append',
  'workspace.meeting.save',
  'workspace.meeting.discard',
  'workspace.config.get',
  'workspace.config.save',
  'workspace.models',
  'workspace.providerCheck',
  'workspace.embeddingStatus',
  'workspace.onboarding.get',
  'workspace.onboarding.seen',
  'workspace.home',
  'workspace.commandHelp',
  'workspace.pendingPrompts',
  'workspace.bgtaskFlush',
  'workspace.bgtaskAck',
  'workspace.skills.initWake',
  'cron.list',
  'cron.create',
  'cron.update',
  'cron.toggle',
  'cron.delete',
  'cron.runNow',
  'suggestions.list',
  'suggestions.seed',
  'suggestions.restore',
  'suggestions.dismiss',
  'suggestions.accept',
  'im.uploadSessionMedia',
])

/** All that it takes with the code world. */
export const codeWorldMethods: ReadonlySet<string> = new Set([
  ...withOrWithoutCodeWorld,
  ...inEitherNamedWorld,
  ...attentionMethods,
  'config.setReasoningEffort',
  'model.set',
  'sessions.rename',
  'sessions.project.get',
  'sessions.project.save',
  'sessions.project.receipt',
  ...knowledgeBaseMethods,
  'colleagues.list',
  'colleagues.create',
  'colleagues.promote',
  'colleagues.update',
  'colleagues.demote',
  'colleagues.draftPersona',
  'colleagues.skills',
  'colleagues.skillDelete',
  'colleagues.activity',
  'colleagues.mobility',
  'colleagues.migration',
])

/** How long a computer sends notices when its reply doesn't say. */
export const defaultNoticeTtlMs = 30 * 60_000

/**
 * Comes to 325,000 ms, that is 5 minutes and 25 seconds.
 */
export const skillInstallTimeoutMs = 5 * 60_000 + 25_000

/** Part of a voice call: a method of its own, or a run or a delivery that serves one. */
export function isCallCommand({ method, params }: { method: string; params?: unknown }): boolean {
  // These count by their name alone, so they are tested before the parameters: call.lease without
  // any is still part of a call.
  if (callCommandMethods.includes(method)) return true
  if (!isRecord(params)) return false
  // Other methods don't count by these flags: agent.deliver with callMode true is no call command.
  if (method === 'agent.run') return params.callMode === true || params.callDelivery === true
  // A question about a delivery is recognised by the prefix of its id: 'call:1' belongs to a call,
  // 'd-1' doesn't.
  return method === 'agent.deliveryStatus' && typeof params.id === 'string' && params.id.startsWith('call:')
}

export const isBrowserViewerCommand = (method: string) => browserViewerMethods.includes(method)

/** Whether these parameters name a session whose browser can be viewed. */
export function isBrowserViewerTarget(params: unknown): boolean {
  if (!isRecord(params) || typeof params.sessionId !== 'string') return false
  const { world, sessionId } = params
  // These ids hold a colon, which the pattern below refuses, so they have one of their own, for
  // the workspace world only. The 160 characters are counted after the colon.
  if (world === 'workspace' && /^(?:channel|cron):[A-Za-z0-9_-]{1,160}$/.test(sessionId)) return true
  // A missing world fails both tests. The lookahead turns away phone sessions in either world,
  // although their letters would fit the pattern.
  return (world === 'workspace' || world === 'code') && /^(?!wsphone-)[A-Za-z0-9_-]{1,160}$/.test(sessionId)
}
