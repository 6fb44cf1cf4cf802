import { isCloudCommandAllowed } from '#shared/hosts/cloudCommands.ts'
import {
  browserViewerMethods,
  callCommandMethods,
  channelMethods,
  codeSkillMethods,
  fileEditMethods,
  imageRefMethods,
  imageUploadMethods,
  isCallCommand,
  knowledgeBaseMethods,
  terminalMethods,
} from '#shared/hosts/methods.ts'
import type { CloudModuleFlags } from './moduleFlags.ts'
import type { CloudCommand } from './wire.ts'

/** What a cloud assistant accepts outside the code world. */
export const cloudWorkspaceAllowlist: ReadonlySet<string> = new Set([
  ...callCommandMethods,
  ...imageUploadMethods,
  ...Object.keys(imageRefMethods),
  ...browserViewerMethods,
  ...terminalMethods,
  ...channelMethods,
  ...fileEditMethods,
  'workspace.meeting.append',
  'workspace.meeting.save',
  'workspace.meeting.discard',
  'workspace.config.get',
  'workspace.config.save',
  'workspace.models',
  'workspace.providerCheck',
  'workspace.embeddingStatus',
  'workspace.home',
  'workspace.commandHelp',
  'workspace.pendingPrompts',
  'workspace.bgtaskFlush',
  'workspace.bgtaskAck',
  'workspace.skills.initWake',
  'sessions.search',
  'sessions.suggestionContext',
  'queue.pause',
  'skills.storeCatalog',
  'skills.listDetailed',
  'skills.get',
  'skills.save',
  'skills.import',
  'memory.clear',
  'memory.reindex',
  'memory.export',
  'memory.import',
  'persona.default',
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
  'system.info',
  'notices.subscribe',
  'config.get',
  'config.setTts',
  'permission.set',
  'workspace.setModel',
  'session.setModel',
  'attention.list',
  'attention.get',
  'attention.answer',
  'agent.run',
  'agent.abort',
  'agent.answer',
  'agent.permission',
  'agent.compact',
  'agent.runningSessions',
  'agent.status',
  'agent.subscribe',
  'agent.insert',
  'agent.deliver',
  'agent.deliverUserMessage',
  'agent.deliverUserMessageWithImages',
  'agent.deliveryStatus',
  'sessions.list',
  'sessions.get',
  'sessions.block',
  'sessions.setPinned',
  'sessions.clearTodos',
  'sessions.newTopic',
  'sessions.archive',
  'sessions.delete',
  'sessions.fork',
  'sessions.lastTexts',
  'queue.list',
  'queue.resume',
  'queue.add',
  'queue.shift',
  'queue.cancel',
  'queue.promote',
  'queue.updateText',
  'skills.list',
  'skills.listPackages',
  'skills.setEnabled',
  'skills.install',
  'skills.delete',
  'memory.list',
  'memory.search',
  'memory.delete',
  'persona.get',
  'persona.save',
  'tasks.list',
  'tasks.get',
  'tasks.error',
  'tasks.cancel',
  'tasks.clearFinished',
  'services.list',
  'services.stop',
  'services.log',
  'services.clearFinished',
  'fs.list',
  'fs.read',
  'fs.write',
  'fs.stat',
  'fs.readChunk',
  'fs.writeChunk',
  'fs.mkdir',
  'fs.delete',
  'media.read',
  'im.uploadSessionMedia',
  'artifacts.scan',
  'audio.upload.begin',
  'audio.upload.chunk',
  'audio.upload.finish',
  'audio.transcribe',
  'audio.discard',
])

/** These tell the session by other means than its world. */
const worldOptionalMethods: ReadonlySet<string> = new Set([
  'agent.abort',
  'agent.answer',
  'agent.permission',
  'agent.compact',
  'agent.subscribe',
  'permission.set',
  'workspace.setModel',
  'attention.list',
  'attention.get',
  'attention.answer',
])

const sessionBound = /^(sessions|queue|agent)\.|^session\.setModel$/

const refuseUnless = (condition: unknown, text: string) => {
  if (!condition) throw new Error(text)
}

/**
 * Turns a command into the form that the cloud host has confirmed to take, or refuses it with a sentence for
 * the user. A normalised command passes through unchanged.
 */
export function normalizeCloudCommand(command: CloudCommand, flags: CloudModuleFlags = {}): CloudCommand {
  const { method } = command
  const params = { ...command.params }
  const { world } = params
  const viewsBrowser = (browserViewerMethods as readonly string[]).includes(method)

  if (isCallCommand(command)) {
    refuseUnless(flags.cloudCalls, '当前云宿主尚未提供通话功能')
    refuseUnless(world === 'code' || world === 'workspace', '云通话必须指定会话世界')
  }
  if (viewsBrowser) refuseUnless(world === 'code' || world === 'workspace', '浏览器必须明确指定会话世界')
  refuseUnless(params.phoneDeviceId === undefined, '云 Nimbra 不支持手机控制')

  if (world === 'code') requireCodeModule(method, params, flags, viewsBrowser)
  else prepareForWorkspace(method, params, flags)

  if (method === 'sessions.get' && params.fullDisplay === 1 && !flags.sessionsFullDisplayDelta) {
    drop(params, 'fullDisplay', 'sync', 'lean')
  }
  const normalized = { ...command, params }
  refuseUnless(isCloudCommandAllowed(normalized), '云 Nimbra 不支持此命令或参数')
  return normalized
}

function requireCodeModule(
  method: string,
  params: Record<string, unknown>,
  flags: CloudModuleFlags,
  viewsBrowser: boolean,
) {
  const forColleague = method.startsWith('colleagues.') || params.colleagueId !== undefined
  refuseUnless(forColleague ? flags.cloudColleagues : flags.cloudCode, '云 Nimbra 尚未确认支持此模块')
  if ((codeSkillMethods as readonly string[]).includes(method)) {
    refuseUnless(flags.cloudCodeSkills, '当前云宿主未提供代码技能管理，请更新云宿主后重试')
  }
  if ((knowledgeBaseMethods as readonly string[]).includes(method)) {
    refuseUnless(flags.cloudKnowledge, '当前云宿主未提供知识库管理，请更新云宿主后重试')
  }
  if (viewsBrowser) refuseUnless(flags.cloudCodeBrowser, '当前云宿主未提供代码会话浏览器')
}

function prepareForWorkspace(method: string, params: Record<string, unknown>, flags: CloudModuleFlags) {
  const { world } = params
  if (method === 'sessions.block') {
    refuseUnless(flags.cloudWorkspaceSessionsDelta, '云宿主尚未确认支持展开会话内容')
  }
  refuseUnless(cloudWorkspaceAllowlist.has(method), '云 Nimbra 不支持此命令')
  refuseUnless(
    (world === undefined || world === 'workspace') &&
      params.colleagueId === undefined &&
      !method.startsWith('colleagues.'),
    '必须明确指定 Code 世界',
  )
  refuseUnless(
    world !== undefined || !sessionBound.test(method) || worldOptionalMethods.has(method),
    '必须明确指定会话世界',
  )
  params.world = 'workspace'

  if (!flags.cloudWorkspaceSessionsDelta) {
    if (method === 'sessions.get') drop(params, 'sync', 'fullDisplay')
    if (['sessions.get', 'agent.run', 'agent.subscribe'].includes(method)) drop(params, 'lean')
  }
  if (method.startsWith('skills.') && params.worlds !== undefined) {
    const { worlds } = params
    const onlyWorkspace = Array.isArray(worlds) && worlds.every((name) => name === 'workspace')
    refuseUnless(onlyWorkspace, '云 Nimbra 技能仅支持 Workspace')
  }
  if (method === 'skills.install' || method === 'skills.setEnabled') params.worlds = ['workspace']
}

function drop(params: Record<string, unknown>, ...names: string[]) {
  for (const name of names) delete params[name]
}
