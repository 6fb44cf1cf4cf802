/*
 * Answers what concerns the computer as a whole: its folders and abilities, the subscription to
 * its notices, its upkeep and links to shared sessions. Each method checks its parameters, then
 * works from the `Computer` in the call. The subscription is the one that changes it, by moving
 * the time up to which `notify` sends.
 */
import { oneOf, optional, params, text } from '../../shape.ts'
import type { Computer } from '../computer.ts'
import { type Methods, Refusal } from '../method.ts'

const noticeTtlMs = 30 * 60_000
const newestVersion = '3.2.1'
export const world = optional(oneOf('code', 'workspace'))

const cloudFlags = {
  cloudCode: 1,
  cloudColleagues: 1,
  cloudCodeSkills: 1,
  cloudCalls: 1,
  cloudWorkspaceSessionsDelta: 1,
  sessionsFullDisplayDelta: 1,
}

export const systemMethods: Methods = {
  'system.info': (call) => {
    const { computer } = call
    params(call, { probe: optional(text), sessionId: optional(text), world })
    const places = { cwd: computer.homeDir, homeDir: computer.homeDir, root: computer.rootDir }
    // An old computer tells its folders and no abilities, so a phone can't learn of any from it.
    if (computer.old) return places
    return {
      ...places,
      imageAttachmentsVersion: 1,
      imageAttachmentMaxCount: 99,
      sessionsDelta: 1,
      mediaPreview: 1,
      sessionRename: 1,
      forwardAttachRefs: true,
      ...(computer.isCloud && cloudFlags),
    }
  },

  'notices.subscribe': (call) => {
    params(call, {})
    const { computer } = call
    // `max` keeps a renewal from shortening a longer subscription. The phone has to subscribe
    // again within the returned time, or the notices stop.
    computer.noticesUntil = Math.max(computer.noticesUntil, computer.clock.now() + noticeTtlMs)
    return { ttlMs: noticeTtlMs }
  },

  'host.maintenance': async (call) => {
    const { action } = params(call, { action: oneOf('update', 'restart', 'update-restart') })
    const { computer } = call
    await computer.clock.wait(1200)
    if (busy(computer)) throw new Refusal('还有任务在运行，稍后再试')
    const isNewest = computer.version === newestVersion
    // For "restart" this is `false`, which spreads to nothing, so the answer has no `update`
    // field.
    const update = action !== 'restart' && {
      update: { message: isNewest ? `已是最新版本 ${newestVersion}` : `已更新到 ${newestVersion}` },
    }
    return { message: 'ok', ...update, restarted: action !== 'update', skipped: [], errors: [] }
  },

  'share.create': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    return { url: `https://share.sandbox.invalid/${encodeURIComponent(sessionId)}` }
  },
}

const busy = (_: Computer) => false
