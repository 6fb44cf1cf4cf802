/*
 * Makes the functions with which messages get pictures, videos, sounds and media archives from the
 * conversation's computer. Pictures go through a cache that is told which message last named them,
 * videos and sounds through one shared reader with different limits and messages, and archives
 * come whole in a single reply and are saved at once. Paths are resolved against the
 * conversation's folder, except for archives, whose path is sent as it stands.
 */
import type { HostFileSource, HostMediaReader } from '#agent/render/contexts.ts'
import { previewGate } from '#files/computer/previewGate.ts'
import { readHostFileToCache } from '#files/computer/readHostFileToCache.ts'
import { loadHostImage } from '#files/mediaCaches.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { tr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { audioMimeOf } from '#shared/files/mediaTypes.ts'
import { resolveHostPath } from '#shared/files/resolveHostPath.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { recordingOnPhone } from '#shared/transcript/attachments/stillOnPhone.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { editionOf } from './editionOf.ts'

const readMs = 20_000
const zipMs = 120_000

/** Pictures, sounds and videos of a conversation's computer, for the messages that name them. */
export function hostMedia(ctl: MultiNodeController, chat: ConversationCoordinator) {
  const { binding } = chat
  const { account, isCloudHost, id: sessionId, world } = binding
  const { host } = binding
  const resolved = (path: string) => resolveHostPath(path, chat.cwd)

  // A recording that is still on the phone is read there, without the computer. For anything else
  // the last message naming the file counts as its edition: when a2 names chart.png after a1 did,
  // the edition changes from a1 to a2 and the earlier picture no longer serves.
  const read: HostMediaReader = (path, { preview = false } = {}) => {
    const voiceId = recordingOnPhone(path)
    if (voiceId) return chat.voice.read(voiceId)
    return loadHostImage({
      account,
      host,
      path: resolved(path),
      edition: editionOf(chat, path),
      variant: preview ? 'preview' : 'full',
      read: (params) => binding.hostCommand('media.read', params, readMs),
      previewSupported: () => previewGate(ctl, host),
    })
  }

  const video: HostFileSource = (path, onProgress, signal) => {
    const options = {
      host,
      maxMegabytes: isNativeApp ? 512 : 128,
      defaultMediaType: 'video/mp4',
      emptyMessage: tr('视频文件为空或不存在'),
      tooLargeMessage: tr('视频文件过大（最大）'),
    }
    return readHostFileToCache(ctl, resolved(path), options, onProgress, signal)
  }

  const audio: HostFileSource = (path, onProgress, signal) => {
    const options = {
      host,
      maxMegabytes: 96,
      defaultMediaType: audioMimeOf(path) || 'audio/mpeg',
      emptyMessage: tr('音频文件为空或不存在'),
      tooLargeMessage: tr('音频文件过大（最大）'),
    }
    return readHostFileToCache(ctl, resolved(path), options, onProgress, signal)
  }

  const zip = async (path: string) => {
    const reply = await binding.hostCommand('sessions.mediaZip', { world, sessionId, path }, zipMs)
    const { dataBase64, bytes, name } = isRecord(reply) ? reply : {}
    const content = typeof dataBase64 === 'string' ? base64ToBytes(dataBase64) : undefined
    // The reply says how many bytes the archive has. If it says 1000 and 990 are decoded, or no
    // text came at all, nothing is saved.
    if (!content || content.length !== bytes) throw new Error(tr('下载不完整（文件可能已改动）'))
    const blob = new Blob([content], { type: 'application/zip' })
    await saveToDevice(
      { kind: 'blob', blob },
      { name: typeof name === 'string' && name ? name : 'media.zip' },
    )
  }

  // In a workspace or on a cloud host there is no zip function, so the context carries undefined
  // there.
  return { read, video, audio, zip: world === 'workspace' || isCloudHost ? undefined : zip }
}
