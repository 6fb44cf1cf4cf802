import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Pages } from '#shared/sync/Pages.ts'
import type { WorkbenchApi } from '../../api/workbenchApi.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { WorkbenchTask } from '../../records/task.ts'

interface Parts {
  replies: WorkbenchApi['replies']
  id: string
  /** As it is known now. */
  task: () => Pick<WorkbenchTask, 'assignmentId' | 'completionId'> | undefined
}

/** What is said about a task. Each read begins only when the one before has ended, however slow that is. */
export class TaskDiscussion {
  readonly list: Pages<ResultComment>
  readonly #inTurn = oneAfterAnother()
  #next: Promise<void> | undefined
  #older: Promise<void> | undefined
  /** A read that nobody asked for tells no failure. */
  #isQuiet = false

  constructor(private readonly parts: Parts) {
    this.list = new Pages({ idOf: ({ id }) => id, fetch: this.#fetch })
  }

  /** Reads it as far as it was read; whoever asks during a read gets one more after it. */
  read = (): Promise<void> => {
    this.#next ??= this.#inTurn(() => {
      this.#next = undefined
      return this.list.reload()
    })
    return this.#next
  }

  /** Reads it in the background, unless something is being read anyway. */
  follow = async () => {
    if (this.list.snapshot().isLoading || this.#next || this.#older) return
    await this.#inTurn(async () => {
      this.#isQuiet = true
      await this.list.reload()
      this.#isQuiet = false
    })
  }

  readOlder = (): Promise<void> => {
    this.#older ??= this.#inTurn(this.list.loadMore).finally(() => {
      this.#older = undefined
    })
    return this.#older
  }

  #fetch = async (cursor?: string) => {
    try {
      const { comments, nextCursor } = await this.parts.replies(this.parts.id, cursor ? { cursor } : {})
      const completion = !cursor && nextCursor ? await this.#readCompletion(comments) : []
      return { rows: [...comments, ...completion], ...(nextCursor && { next: nextCursor }) }
    } catch (error) {
      if (this.#isQuiet) return undefined
      throw error
    }
  }

  /** How the task ended shows from the start, wherever it stands. */
  async #readCompletion(known: readonly ResultComment[]) {
    const { assignmentId, completionId } = this.parts.task() ?? {}
    if (!assignmentId || !completionId || known.some(({ id }) => id === completionId)) return []
    const { comments } = await this.parts.replies(this.parts.id, { targetId: assignmentId })
    return comments.filter(({ id }) => id === completionId)
  }
}
