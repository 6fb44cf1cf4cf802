import type { AgentAnswer } from '#attention/answer/agentAnswer.ts'
import { tr } from '#i18n/locale.ts'
import { cancelNotification } from '#platform/plugins/backgroundService.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { approvalTag } from '#shared/im/noticeTags.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { LateList } from '#shared/sync/late.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { Notice } from '../../Notice.ts'
import type { News } from '../../news/News.ts'
import type { OpenChat } from '../../OpenChat.ts'
import { PerChat } from '../../PerChat.ts'
import type { Surroundings } from '../../surroundings.ts'
import { type AgentTaskStatus, readAgentTask, sameAgentStatus } from './agentTask.ts'

const keptMs = 7 * 86_400_000
const keyOf = (conv: string) => `agentLive:${conv}` as const

export interface TasksView {
  tasks: readonly AgentTaskStatus[]
  /** When the list last changed: running times count from there. */
  fetchedAt: number
}

/** As the relay calls them. */
type Decision = 'answer' | 'approval' | 'cancel'

interface DecisionBody {
  taskId: string
  questionId?: string
  allow?: boolean
}

/** A task without what somebody has decided. The colleague may have asked the next question meanwhile. */
function settled(task: AgentTaskStatus, what: Decision, { questionId }: DecisionBody): AgentTaskStatus {
  if (what === 'approval') return { ...task, canApprove: false }
  if (what === 'cancel') return { ...task, canCancel: undefined }
  return task.pendingAsk?.questionId === questionId ? { ...task, pendingAsk: undefined } : task
}

interface Parts {
  notice: Pick<Notice, 'showImNotice' | 'withdraw'>
  openChat: Pick<OpenChat, 'snapshot'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock' | 'keyValue'>
}

function readKept(stored: unknown, now: number): TasksView {
  const at = isRecord(stored) ? finiteNumber(stored.at) : undefined
  const isFresh = isRecord(stored) && at !== undefined && now - at <= keptMs
  return isFresh
    ? { tasks: readRows(stored.active, readAgentTask), fetchedAt: at }
    : { tasks: [], fetchedAt: now }
}

/** What the AI colleagues of one group are working on. */
class ChatTasks extends Store<TasksView> {
  readonly #reload = new Reload(() => this.#load())
  /** Decisions under way: a second tap adds nothing. */
  readonly #deciding = new Map<string, Promise<Answer | undefined>>()
  /** How many the relay has taken: a list that was asked for before doesn't know of them. */
  #decisions = 0
  #failure = ''

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    const { signIn, surroundings } = parts
    const stored = readImAux(signIn.me, keyOf(conv), surroundings.keyValue)
    super(readKept(stored, surroundings.clock.now()))
    this.news = new LateList(surroundings.clock, this.refreshAgentStatus, () => this.snapshot().tasks)
  }

  refreshAgentStatus = this.#reload.refresh
  readonly news: LateList

  async #load() {
    const { openChat, signIn, surroundings } = this.parts
    const isOpen = () => openChat.snapshot().conv === this.conv
    if (!isOpen()) return
    const decisions = this.#decisions
    const query = new URLSearchParams({ conv: this.conv, v: '3' })
    const reply = await signIn.ask('GET', `/app/im/agent/status?${query}`)
    if (!reply?.ok || !isOpen() || decisions !== this.#decisions) return
    const active = Array.isArray(reply.ok.active) ? reply.ok.active : []
    const at = surroundings.clock.now()
    writeImAux(signIn.me, keyOf(this.conv), { at, active }, surroundings.keyValue)
    const tasks = readRows(active, readAgentTask)
    if (!sameAgentStatus(tasks, this.snapshot().tasks)) this.change({ tasks, fetchedAt: at })
  }

  approve = async (taskId: string, allow: boolean) => {
    const reply = await this.#decide('approval', { taskId, allow })
    if (!reply) return
    // Browsers follow a request whose line broke with a second one, which comes too late.
    const isDone = reply.ok || (!isUncertain(reply) && (await this.#isDecided(taskId, allow)))
    this.#tell(isDone ? undefined : reply.error)
    if (isDone) void cancelNotification(approvalTag(this.conv))
  }

  async #isDecided(taskId: string, allow: boolean) {
    await this.refreshAgentStatus()
    const { status = '' } = this.snapshot().tasks.find((task) => task.taskId === taskId) ?? {}
    return (allow ? ['queued', 'running', 'done', 'failed'] : ['denied']).includes(status)
  }

  /** Fails with the reason, for the form to tell. A question that is settled already counts as answered. */
  answer = async (taskId: string, questionId: string, answer: AgentAnswer) => {
    const reply = await this.#decide('answer', { taskId, questionId, ...answer })
    if (reply?.error !== undefined && reply.status !== 404) throw new Error(reply.error)
  }

  cancel = async (taskId: string) => {
    const reply = await this.#decide('cancel', { taskId })
    const isSettled = reply?.error !== undefined && reply.status === 404
    if (reply) this.#tell(isSettled ? undefined : reply.error)
  }

  /** What failed before is forgotten as soon as something succeeds. */
  #tell(error: string | undefined) {
    const { notice } = this.parts
    notice.withdraw(this.#failure)
    this.#failure = error === undefined ? '' : error || tr('操作失败')
    if (this.#failure) notice.showImNotice(this.#failure)
  }

  #decide(what: Decision, body: DecisionBody) {
    const key = JSON.stringify([what, body.taskId, body.questionId])
    const known = this.#deciding.get(key)
    if (known) return known
    const deciding = this.#send(what, body).finally(() => this.#deciding.delete(key))
    this.#deciding.set(key, deciding)
    return deciding
  }

  async #send(what: Decision, body: DecisionBody) {
    const reply = await this.parts.signIn.ask('POST', `/app/im/agent/${what}`, { body })
    const isSettled = reply?.ok || (reply?.status === 404 && what !== 'approval')
    if (isSettled) this.#settle(what, body)
    const refreshed = this.refreshAgentStatus()
    // A failure is told at once: the next request may take just as long to fail.
    if (isSettled) await refreshed
    return reply
  }

  /** Offers nobody the same decision again until the new list is there. */
  #settle(what: Decision, body: DecisionBody) {
    this.#decisions++
    const { tasks } = this.snapshot()
    this.change({
      tasks: tasks.map((task) => (task.taskId === body.taskId ? settled(task, what, body) : task)),
    })
  }
}

/** What the AI colleagues of each group are working on. */
export class AgentTasks {
  readonly #groups: PerChat<ChatTasks>

  constructor(parts: Parts & { news: Pick<News, 'on'> }) {
    this.#groups = new PerChat((conv) => new ChatTasks(conv, parts))
    parts.news.on('tasks', (conv, isEvent) => conv && isGroupChat(conv) && this.of(conv).news.hear(isEvent))
  }

  of = (conv: string) => this.#groups.of(conv)
}
