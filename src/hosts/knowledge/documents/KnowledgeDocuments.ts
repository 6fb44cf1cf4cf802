import { uploadFileToHost } from '#files/computer/uploadFileToHost.ts'
import { type Downloads, downloads } from '#files/phone/Downloads.ts'
import { tr } from '#i18n/locale.ts'
import { errorMessage, isUnconfirmed } from '#relay/errors.ts'
import { isAbortError, stopIfAborted } from '#shared/aborted.ts'
import { Store } from '#shared/Store.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { KnowledgeCommand } from '../knowledgeBaseScope.ts'
import { type KnowledgeDocsReply, type KnowledgeDocument, readDocuments } from './documentRecords.ts'
import { downloadKnowledgeSource } from './downloadKnowledgeSource.ts'
import { pathInLibrary, uploadProblem } from './uploadProblem.ts'

interface DocumentsView {
  /** Nothing until it has come. */
  reply?: KnowledgeDocsReply
  isLoading: boolean
  /** Translated, as the next one is. */
  loadError?: string
  /** Why the last thing that the user wanted failed. */
  actionError?: string
  /** How the upload goes. */
  upload?: string
  isPreparing: boolean
}

interface Library {
  call: KnowledgeCommand
  kbId: string
  /** Tells that the counts of the library are others now. */
  onChanged: () => void
}

/** The documents of one knowledge base. */
export class KnowledgeDocuments extends Store<DocumentsView> {
  #loads = 0
  #hasLeft = false
  /** The last error tells of a file that didn't get there, which no list shows. */
  #isFileMissing = false

  constructor(private readonly library: Library) {
    super({ isLoading: false, isPreparing: false })
  }

  /** From here to the returned end uploads go on. */
  enter = () => {
    this.#hasLeft = false
    return () => {
      this.#hasLeft = true
      this.#loads++
    }
  }

  load = async () => {
    const { call, kbId } = this.library
    const load = ++this.#loads
    this.change({ isLoading: true })
    try {
      const reply = readDocuments(await call('kb.docs', { kbId }))
      if (load === this.#loads) this.change({ reply, isLoading: false, loadError: undefined })
    } catch (error) {
      if (load === this.#loads) this.change({ isLoading: false, loadError: tr(errorMessage(error)) })
    }
  }

  clearError = () => this.change({ actionError: undefined })

  /** What failed because the computer was away may be tried again now. */
  computerIsBack = () => {
    if (!this.#isFileMissing) this.clearError()
  }

  upload = async (file: File, folder: string, inboxDir: string) => {
    const { reply, upload } = this.snapshot()
    if (!reply || upload) return
    const { call, kbId, onChanged } = this.library
    const { hasFolders, types } = reply
    const problem = uploadProblem(file, { inboxDir, folder, hasFolders, types })
    if (problem) return this.change({ actionError: problem })
    const progress = (percent: number) => this.change({ upload: `${tr('上传中：')}${file.name} ${percent}%` })
    this.change({ actionError: undefined })
    progress(0)
    let isHandedOver = false
    try {
      const guarded: KnowledgeCommand = async (...command) => {
        stopIfAborted(this.#shouldAbort)
        return call(...command)
      }
      const { path } = await uploadFileToHost(guarded, file, inboxDir, progress, this.#shouldAbort)
      this.change({ upload: tr('入库中…') })
      const relativePath = hasFolders ? { relativePath: pathInLibrary(folder, file.name) } : {}
      isHandedOver = true
      await guarded('kb.docAdd', { kbId, path, ...relativePath })
      onChanged()
      await this.load()
    } catch (error) {
      const mayBeThere = isHandedOver && isUnconfirmed(error)
      this.#failed(error, mayBeThere ? '' : tr('上传失败：'))
    } finally {
      this.change({ upload: undefined })
    }
  }

  get #downloadKey() {
    return `knowledge:${this.library.kbId}:`
  }

  /** The document whose original is on its way to this phone. */
  downloading = ({ running }: ReturnType<Downloads['snapshot']>) =>
    running.find(({ key }) => key.startsWith(this.#downloadKey))

  /** Goes on when the library is left. */
  download = async ({ id, name }: KnowledgeDocument) => {
    if (this.downloading(downloads.snapshot())) return
    const { call, kbId } = this.library
    const tell = lateWord(name)
    this.change({ actionError: undefined })
    await downloads
      .bring({ key: this.#downloadKey + id, name }, (progress, signal) =>
        downloadKnowledgeSource(
          call,
          { kbId, id },
          () => signal.aborted,
          (done, total) => progress(total ? Math.min(100, Math.round((done / total) * 100)) : 100),
        ),
      )
      .catch((error) => {
        if (isShareCancelled(error)) return
        if (this.#hasLeft) tell(error)
        this.#failed(error, tr('下载失败：'))
      })
  }

  delete = async (id: string) => {
    if (await this.#order('kb.docDelete', { id })) this.library.onChanged()
  }

  retry = (id: string) => this.#order('kb.docRetry', { id })

  recognise = (id: string) => this.#order('kb.docOcr', { id })

  prepare = async () => {
    if (this.snapshot().isPreparing) return
    this.change({ isPreparing: true })
    await this.#order('kb.prepareEnv', {})
    this.change({ isPreparing: false })
  }

  /** True once the computer has done it. */
  async #order(method: string, params: { id?: string }) {
    this.change({ actionError: undefined })
    const { docs = [] } = this.snapshot().reply ?? {}
    const tell = lateWord(docs.find((document) => document.id === params.id)?.name)
    try {
      await this.library.call(method, params)
    } catch (error) {
      if (this.#hasLeft) tell(error)
      this.#failed(error)
      return false
    }
    await this.load()
    return true
  }

  #shouldAbort = () => this.#hasLeft

  #failed(error: unknown, what = '') {
    // What was done without a word, or by somebody else before, shows among the documents.
    if (isUnconfirmed(error) || !what) void this.load()
    this.#isFileMissing = what !== ''
    if (!this.#hasLeft && !isAbortError(error)) this.change({ actionError: what + tr(errorMessage(error)) })
  }
}
