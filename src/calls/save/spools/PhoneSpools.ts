/*
 * Writes each call's sound to numbered segment files, and later counts, reads and deletes them
 * without needing the writer that made them. New recordings go straight to the home folder; for
 * the other work #folderOf first waits for the migration, if there is a former place, and picks
 * the folder that holds the call. When reading or counting fails, isGone decides whether the files
 * are proven absent or merely out of reach just now.
 */
import type { PhoneFolder } from '#platform/plugins/filesystem.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { createSpoolWriter, spoolSegmentBytes } from '../../audio/spoolWriter.ts'
import { CallSaveSpoolLostError, CallSaveTerminalError, saveErrorText } from '../callSaveErrors.ts'
import { saveReason } from '../saveReasons.ts'
import { exists, isCallId, isGone, namesIn, spoolsPath } from './folders.ts'
import type { CallSpoolMigrationResult } from './migration.ts'
import type { SpoolStore } from './SpoolStore.ts'

/** The recording may still lie on the phone. */
export class CallSpoolDeleteError extends Error {
  override readonly name = 'CallSpoolDeleteError'

  constructor(readonly detail: string) {
    super(saveReason('删除手机上的录音文件失败：{reason}', { reason: detail }))
  }
}

/** Where older versions kept the recordings. Some may have to stay there. */
interface FormerPlace {
  folder: PhoneFolder
  migration(): Promise<CallSpoolMigrationResult>
}

/** Keeps each call's recording in a folder of its own, one file for each segment. */
export class PhoneSpools implements SpoolStore {
  constructor(
    private readonly home: PhoneFolder,
    private readonly former?: FormerPlace,
  ) {}

  create(callId: string) {
    const path = pathOf(callId)
    return createSpoolWriter({
      write: (segment, bytes, first) => {
        const file = `${path}/${fileName(segment)}`
        const data = bytesToBase64(bytes)
        // Each piece is encoded by itself; the first of a segment is written and the rest are
        // appended, so pieces must arrive in order.
        return first ? this.home.write(file, data) : this.home.append(file, data)
      },
      discard: () => this.delete(callId),
    })
  }

  async readSegment(callId: string, index: number) {
    const path = `${pathOf(callId)}/${fileName(index)}`
    const folder = await this.#folderOf(callId)
    // Returns the error instead of throwing it, because isGone has to be awaited first; hence the
    // "throw await" below.
    const failure = async (text: string) =>
      (await isGone(folder, path))
        ? new CallSaveSpoolLostError(saveReason('手机上的录音文件已丢失'))
        : new Error(text)
    const unread = (reason: string) => failure(saveReason('读取录音段失败：{reason}', { reason }))

    const url = await folder.urlOf(path).catch(async (error) => {
      throw await failure(saveReason('读不了手机上的录音文件：{reason}', { reason: saveErrorText(error) }))
    })
    const loaded = await load(url).catch(async (error) => {
      throw await unread(saveErrorText(error))
    })
    if (typeof loaded === 'number') throw await unread(`HTTP ${loaded}`)
    if (!loaded.length) throw new CallSaveTerminalError(saveReason('手机上的录音段是空的'))
    return loaded
  }

  async count(callId: string) {
    const path = pathOf(callId)
    const folder = await this.#folderOf(callId)
    const entries = await folder.list(path).catch(async (error) => {
      if (await isGone(folder, path)) return undefined
      throw new Error(saveReason('读不了手机上的录音文件：{reason}', { reason: saveErrorText(error) }))
    })
    if (!entries) return undefined
    // Zero-padded names sort as text in number order, 0002 before 0010. Files with other names are
    // ignored.
    const files = entries
      .filter(({ name }) => /^\d{4}\.pcm$/.test(name))
      .sort((a, b) => (a.name < b.name ? -1 : 1))
    for (const [index, { name, size }] of files.entries()) {
      if (name !== fileName(index))
        throw new CallSaveTerminalError(saveReason('手机上的录音段不连续：{name}', { name }))
      // Only the last segment may be short. A short one earlier means that sound is missing in the
      // middle.
      if (index < files.length - 1 && size !== spoolSegmentBytes)
        throw new CallSaveTerminalError(saveReason('手机上的录音段 {name} 长度不对', { name }))
    }
    const pcmBytes = files.reduce((sum, { size }) => sum + size, 0)
    // Counted from the bytes, not the files: a full 0000.pcm followed by an empty 0001.pcm gives
    // one segment.
    return { pcmBytes, segments: Math.ceil(pcmBytes / spoolSegmentBytes) }
  }

  async delete(callId: string) {
    const path = pathOf(callId)
    const folder = await this.#folderOf(callId)
    try {
      await folder.removeFolder(path)
    } catch (error) {
      // A folder that was already absent counts as deleted, so deleting twice succeeds.
      if (!(await isGone(folder, path))) throw new CallSpoolDeleteError(saveErrorText(error))
    }
    if (await exists(folder, path))
      throw new CallSpoolDeleteError(saveReason('目录还在（系统没能删掉里面的文件）'))
    // exists() also answers false when stat fails for another reason, so only isGone's listing
    // proves the deletion.
    if (!(await isGone(folder, path)))
      throw new CallSpoolDeleteError(saveReason('删完之后没能确认目录已不在'))
    if (folder === this.former?.folder) await this.#leaveFormerPlace(callId)
  }

  async list() {
    const names = (await namesIn(this.home, spoolsPath)) ?? []
    if (this.former) {
      const { legacy, uncertain } = await this.former.migration()
      names.push(...legacy)
      // The legacy set may be incomplete here, so the old place is listed too; the Set below drops
      // ids found in both.
      if (uncertain) names.push(...((await namesIn(this.former.folder, spoolsPath)) ?? []))
    }
    return [...new Set(names.filter(isCallId))]
  }

  async #folderOf(callId: string) {
    if (!this.former) return this.home
    const { folder, migration } = this.former
    const { legacy, uncertain } = await migration()
    if (legacy.has(callId)) return folder
    const path = pathOf(callId)
    // Without a certain answer from the migration, the old place is used only if the call is seen
    // there and not at home.
    const isThere = uncertain && (await exists(folder, path)) && !(await exists(this.home, path))
    return isThere ? folder : this.home
  }

  /** The last recording to go takes the old place with it. */
  async #leaveFormerPlace(callId: string) {
    const { folder, migration } = this.former!
    const { legacy, uncertain } = await migration()
    // This changes the migration's own result, so later lookups of the id go to the home folder.
    legacy.delete(callId)
    if (!legacy.size && !uncertain) await folder.removeEmptyFolder(spoolsPath).catch(() => {})
  }
}

function pathOf(callId: string) {
  // Stops ids such as "../call-0001" before they become part of a path.
  if (!isCallId(callId)) throw new Error(saveReason('callId 形状不对'))
  return `${spoolsPath}/${callId}`
}

const fileName = (segment: number) => `${String(segment).padStart(4, '0')}.pcm`

/** The file's bytes, or the status that came in their place. */
async function load(url: string) {
  const response = await fetch(url)
  return response.ok ? new Uint8Array(await response.arrayBuffer()) : response.status
}
