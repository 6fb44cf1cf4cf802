/*
 * Decides whether a command may go to a cloud host and brings it into the form that the host's
 * flags allow. `normalizeCloudCommand` copies the params, checks calls and browser viewing, and
 * hands over to one of two helpers by world: code needs a flag per module, while the rest is held
 * to an allowlist and gets its world filled in. Optional extras that the host hasn't confirmed are
 * dropped; what can't be done without is refused. The shared check comes last and sees the params
 * as they will be sent.
 */
import { isCloudCommandAllowed } from '#shared/hosts/cloudCommands.ts'
import {
  anyWorldMethods,
  attentionMethods,
  browserViewerMethods,
  codeSkillMethods,
  isCallCommand,
  knowledgeBaseMethods,
  workspaceWorldMethods,
} from '#shared/hosts/methods.ts'
import type { CloudModuleFlags } from './moduleFlags.ts'
import type { CloudCommand } from './wire.ts'

/** What only a computer of one's own has: its network and its greeting. */
const missingInCloud: ReadonlySet<string> = new Set([
  'preview.detect',
  'http.request',
  'http.readChunk',
  'ws.open',
  'ws.send',
  'ws.close',
  'workspace.onboarding.get',
  'workspace.onboarding.seen',
])

/** What a cloud assistant accepts outside the code world. */
const cloudWorkspaceAllowlist: ReadonlySet<string> = new Set(
  [...anyWorldMethods, ...workspaceWorldMethods, ...attentionMethods, ...browserViewerMethods].filter(
    (method) => !missingInCloud.has(method),
  ),
)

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

/**
 * Matches whatever begins with "sessions.", "queue." or "agent.", but of "session." only the exact
 * "session.setModel".
 */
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
  // A shallow copy, because the helpers delete and set keys in place and the caller's command has
  // to stay as it was.
  const params = { ...command.params }
  const { world } = params
  const viewsBrowser = (browserViewerMethods as readonly string[]).includes(method)

  // Calls and browser viewing have to name their world here, since the workspace branch would
  // quietly turn a missing one into "workspace".
  if (isCallCommand(command)) {
    refuseUnless(flags.cloudCalls, '当前云宿主尚未提供通话功能')
    refuseUnless(world === 'code' || world === 'workspace', '云通话必须指定会话世界')
  }
  if (viewsBrowser) refuseUnless(world === 'code' || world === 'workspace', '浏览器必须明确指定会话世界')
  refuseUnless(params.phoneDeviceId === undefined, '云 Nimbra 不支持手机控制')

  if (world === 'code') requireCodeModule(method, params, flags, viewsBrowser)
  else prepareForWorkspace(method, params, flags)

  // Applies to both worlds. Without the flag, a code read with `fullDisplay` 1 loses `sync` and
  // `lean` as well; with any other `fullDisplay` they stay.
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
  // A colleague's command needs the colleague flag instead of the code flag, not both:
  // `colleagueId` on a session command is enough to switch.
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
  // Without a world "sessions.list" is refused, whereas "agent.abort" goes on and gets "workspace"
  // below.
  refuseUnless(
    world !== undefined || !sessionBound.test(method) || worldOptionalMethods.has(method),
    '必须明确指定会话世界',
  )
  params.world = 'workspace'

  // An older form still works, so these are dropped, not refused: "sessions.get" loses all three,
  // "agent.run" and "agent.subscribe" only `lean`.
  if (!flags.cloudWorkspaceSessionsDelta) {
    if (method === 'sessions.get') drop(params, 'sync', 'fullDisplay')
    if (['sessions.get', 'agent.run', 'agent.subscribe'].includes(method)) drop(params, 'lean')
  }
  if (method.startsWith('skills.') && params.worlds !== undefined) {
    const { worlds } = params
    // An empty list passes too, as `every` holds for it; a plain string doesn't.
    const onlyWorkspace = Array.isArray(worlds) && worlds.every((name) => name === 'workspace')
    refuseUnless(onlyWorkspace, '云 Nimbra 技能仅支持 Workspace')
  }
  // Set after the check, so a request that names "code" is refused and not silently redirected.
  if (method === 'skills.install' || method === 'skills.setEnabled') params.worlds = ['workspace']
}

function drop(params: Record<string, unknown>, ...names: string[]) {
  for (const name of names) delete params[name]
}
