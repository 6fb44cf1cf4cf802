/*
 * Answers the methods about the computer itself: what it can do, how long it sends notices, its
 * upkeep and links for sharing. Arguments are read with params first; then the computer's state is
 * read or changed. Waits go through the computer's own clock, and a restart goes on after its
 * answer has been given.
 */
import type { Computer } from '../../computer/computer.ts'
import { type Methods, world } from '../../computer/method.ts'
import { oneOf, optional, params, text } from '../../core/shape.ts'
import { callFlags, keepsOneRecord } from '../calls/host/versions.ts'
import { newestVersion } from '../versions/state.ts'

const noticeTtlMs = 30 * 60_000

const cloudFlags = {
  cloudCode: 1,
  cloudColleagues: 1,
  cloudCalls: 1,
  cloudCodeSkills: 1,
  cloudKnowledge: 1,
  cloudWorkspaceSessionsDelta: 1,
  sessionsFullDisplayDelta: 1,
}

export const systemMethods: Methods = {
  'system.info': (call) => {
    const { computer } = call
    params(call, { probe: optional(text), sessionId: optional(text), world })
    const places = { cwd: computer.homeDir, homeDir: computer.homeDir, root: computer.rootDir }
    // An old computer tells only its places; the missing flags show that it lacks the features.
    if (computer.old) return places
    return {
      ...places,
      imageAttachmentsVersion: 1,
      imageAttachmentMaxCount: 99,
      sessionsDelta: 1,
      mediaPreview: 1,
      sessionRename: 1,
      forwardAttachRefs: true,
      ...(keepsOneRecord(computer) && callFlags),
      ...(computer.isCloud && !computer.isPlain && cloudFlags),
    }
  },

  'notices.subscribe': (call) => {
    params(call, {})
    const { computer } = call
    // A new subscription can extend the time but never shorten it.
    computer.noticesUntil = Math.max(computer.noticesUntil, computer.clock.now() + noticeTtlMs)
    return { ttlMs: noticeTtlMs }
  },

  'host.maintenance': async (call) => {
    const { action } = params(call, { action: oneOf('update', 'restart', 'update-restart') })
    const { computer } = call
    await computer.clock.wait(1200)
    if (action === 'restart') return { restarted: restart(computer), skipped: [], errors: [] }
    // Worded before the version changes below; afterwards it would say that the newest version was
    // already there.
    const message =
      computer.version === newestVersion ? `已是最新版本 ${newestVersion}` : `已更新到 ${newestVersion}`
    if (action === 'update') computer.change({ version: newestVersion })
    // A plain update changes the version at once and restarts nothing. With update-restart the new
    // version shows only when the computer is back online.
    const restarted = action === 'update' ? [] : restart(computer, newestVersion)
    return { update: { message }, restarted, skipped: [], errors: [] }
  },

  'share.create': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    return { url: `https://share.sandbox.invalid/${encodeURIComponent(sessionId)}` }
  },
}

/** The computer answers first; then it is away for a moment. */
function restart(computer: Computer, version = computer.version) {
  // Nobody waits for this chain: the computer goes offline after 500 ms and returns 3000 ms later,
  // 3.5 seconds after the call.
  const { clock } = computer
  void clock
    .wait(500)
    .then(() => computer.change({ online: false }))
    .then(() => clock.wait(3000))
    .then(() => computer.change({ online: true, version }))
  return ['Pemberlo']
}
