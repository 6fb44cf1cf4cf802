import { lastingAuth } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import { isKept } from '#media/upload/copyToKeep.ts'
import type { uploadWholeFile } from '#media/upload/uploadWholeFile.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import type { Organisation } from '../../Organisation.ts'
import type { UnsentFiles } from './unsentFiles.ts'

const uploadMs = 300_000

/** Why a file isn't at the relay. */
export interface UploadFailure {
  /** For the user. */
  error: string
  /** Nobody has refused it: it goes by itself once the line is back. */
  unanswered?: true
  /** The phone doesn't have it any more. */
  gone?: true
}

export interface UnsentFile {
  key: string
  name: string
  /** Its field. */
  slot: string
}

interface Parts {
  ctl: Organisation['ctl']
  upload: typeof uploadWholeFile
  kept: Pick<UnsentFiles, 'get' | 'set'>
  ended: (file: UnsentFile, how: { id: string } | UploadFailure) => void
}

/** Brings the files of a form to the relay, those of a field one after another. */
export class FileSending {
  readonly #chosen = new Map<string, File>()
  readonly #underWay = new Map<string, AbortController>()
  readonly #turns = new Map<string, ReturnType<typeof oneAfterAnother>>()

  constructor(private readonly parts: Parts) {}

  keep(key: string, file: File) {
    this.#chosen.set(key, file)
    if (isKept(file)) void this.parts.kept.set(key, file)
  }

  /** Sends these and no others any more. Settles once each was tried. */
  send = async (files: readonly UnsentFile[]) => {
    for (const [key, end] of this.#underWay) {
      if (files.some((file) => file.key === key)) continue
      this.#underWay.delete(key)
      end.abort()
    }
    await Promise.all(files.filter(({ key }) => !this.#underWay.has(key)).map(this.#begin))
  }

  #begin = (file: UnsentFile) => {
    const { key, slot } = file
    const end = new AbortController()
    this.#underWay.set(key, end)
    const inTurn = this.#turns.get(slot) ?? oneAfterAnother()
    this.#turns.set(slot, inTurn)
    return inTurn(async () => {
      if (end.signal.aborted) return
      const how = await this.#bring(file, end.signal)
      if (end.signal.aborted) return
      this.#underWay.delete(key)
      if ('id' in how) this.#chosen.delete(key)
      this.parts.ended(file, how)
    })
  }

  async #bring({ key, name }: UnsentFile, signal: AbortSignal): Promise<{ id: string } | UploadFailure> {
    const { ctl, kept, upload } = this.parts
    const file = this.#chosen.get(key) ?? (await kept.get(key))
    if (!file) return { error: tr('应用关闭时这个文件还没有传完，请重新选择它'), gone: true }
    const sent = await upload({ auth: lastingAuth(ctl), file, name, timeoutMs: uploadMs, signal })
    if (sent.ok) return { id: sent.id }
    const { error, unanswered } = sent
    return { error: error || tr('上传失败'), ...(unanswered && { unanswered }) }
  }
}
