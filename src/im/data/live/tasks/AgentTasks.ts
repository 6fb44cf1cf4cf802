import { tr } from '#i18n/locale.ts'
import { cancelNotification } from '#platform/plugins/backgroundService.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { Notice } from '../../Notice.ts'
import type { News } from '../../news/News.ts'
import type { OpenChat } from '../../OpenChat.ts'
import type { Asker } from '../../SignIn.ts'
import type { Surroundings } from '../../surroundings.ts'
import { PerChat } from '../PerChat.ts'
import { type AgentTask, inMinutes, readAgentTask } from './agentTask.ts'

const keptMs = 7 * 86_400_000
const keyOf = (conv: string) => `agentLive:${conv}` as const

/** What somebody says to a colleague's question. */
export type TaskAnswer =
  { allow: boolean } | { answer: string; answers?: readonly string[]; freeText?: string }

export interface TasksView {
  tasks: readonly AgentTask[]
  /** When the list last changed: running times count from there. */
  fetchedAt: number
}

interface Parts {
  notice: Pick<Notice, 'show' | 'withdraw'>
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
export class ChatTasks extends Store<TasksView> {
  readonly #reload = new Reload(() => this.#load())
  /** Decisions under way: a second tap adds nothing. */
  readonly #deciding = new Set<string>()
  #failure = ''

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    const { signIn, surroundings } = parts
    const stored = readImAux(signIn.me, keyOf(conv), surroundings.keyValue)
    super(readKept(stored, surroundings.clock.now()))
  }

  refresh = this.#reload.refresh

  async #load() {
    const { openChat, signIn, surroundings } = this.parts
    const isOpen = () => openChat.snapshot().conv === this.conv
    if (!isOpen()) return
    const query = new URLSearchParams({ conv: this.conv, v: '3' })
    const reply = await signIn.ask('GET', `/app/im/agent/status?${query}`)
    if (!reply?.ok || !isOpen()) return
    const active = Array.isArray(reply.ok.active) ? reply.ok.active : []
    const at = surroundings.clock.now()
    writeImAux(signIn.me, keyOf(this.conv), { at, active }, surroundings.keyValue)
    const tasks = readRows(active, readAgentTask)
    if (!sameJson(inMinutes(tasks), inMinutes(this.snapshot().tasks))) this.change({ tasks, fetchedAt: at })
  }

  approve = async (taskId: string, allow: boolean) => {
    const reply = await this.#decide(taskId, 'approval', { allow })
    if (!reply) return
    this.#tell(reply.error)
    if (reply.error === undefined) void cancelNotification(`im-appr-${this.conv}`)
  }

  /** Fails with the reason, for the form to tell. A question that is settled already counts as answered. */
  answer = async (taskId: string, questionId: string, answer: TaskAnswer) => {
    const reply = await this.#decide(taskId, 'answer', { questionId, ...answer })
    if (reply?.error !== undefined && reply.status !== 404) throw new Error(reply.error)
  }

  cancel = async (taskId: string) => {
    const reply = await this.#decide(taskId, 'cancel')
    const isSettled = reply?.error !== undefined && reply.status === 404
    if (reply) this.#tell(isSettled ? undefined : reply.error)
  }

  /** What failed before is forgotten as soon as something succeeds. */
  #tell(error: string | undefined) {
    const { notice } = this.parts
    notice.withdraw(this.#failure)
    this.#failure = error === undefined ? '' : error || tr('操作失败')
    if (this.#failure) notice.show(this.#failure)
  }

  async #decide(taskId: string, what: 'answer' | 'approval' | 'cancel', more: object = {}) {
    const key = `${what} ${taskId}`
    if (this.#deciding.has(key)) return undefined
    this.#deciding.add(key)
    const reply = await this.parts.signIn.ask('POST', `/app/im/agent/${what}`, { taskId, ...more })
    // Until the new list is there, the card still offers the same decision.
    await this.refresh()
    this.#deciding.delete(key)
    return reply
  }
}

/** The same for each group. */
export class AgentTasks {
  readonly #groups: PerChat<ChatTasks>

  constructor(parts: Parts & { news: Pick<News, 'on'> }) {
    this.#groups = new PerChat((conv) => new ChatTasks(conv, parts))
    parts.news.on('tasks', (conv) => conv && isGroupChat(conv) && this.of(conv).refresh())
  }

  of = (conv: string) => this.#groups.of(conv)
}
