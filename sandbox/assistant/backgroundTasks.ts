/*
 * Keeps the list of work that runs behind the conversations, and plays team tasks step by step on
 * the computer's clock. startTeam lists a running task and leaves #work to go on by itself; each
 * step replaces the row with an advanced copy, and the end queues a report that wakes the
 * conversation. The list is what connects them: #work reads its task again after each wait, so
 * cancel stops it just by changing the status.
 */
import { randomUUID } from 'node:crypto'
import type { Computer } from '../computer/computer.ts'
import type { Assistant } from './assistant.ts'
import { taskDone } from './history/markers.ts'
import { startingTasks } from './history/tasks.ts'
import type { Session } from './session.ts'
import { TaggedList } from './taggedList.ts'

/**
 * The pause before each step: a team whose longest member has three steps works for 3 × 1600 =
 * 4800 ms.
 */
const stepMs = 1600
const pageCharacters = 4000

export interface TeamMember {
  label: string
  memberIndex: number
  agentType: string
  tokens: number
  toolCalls: number
  startedAt: number
  updatedAt: number
  done: boolean
  log: string
}

export interface BackgroundTask {
  id: string
  status: 'queued' | 'running' | 'cancelling' | 'done' | 'error' | 'cancelled'
  kind: 'command' | 'team'
  label: string
  agentCount?: number
  createdAt: number
  startedAt?: number
  updatedAt: number
  finishedAt?: number
  tokens?: number
  toolCalls?: number
  phase?: string
  log: string
  members?: TeamMember[]
  sessionId: string
  world: string
  /** What the failed program printed, as it is. */
  error?: string
  userErrorTruncated?: boolean
  userErrorChars?: number
}

interface TeamPlan {
  label: string
  phase: string
  /**
   * Each step becomes one line of the member's log and counts as one tool call.
   */
  members: { label: string; agentType: string; steps: string[] }[]
  report: string
}

/** Work that goes on behind the conversations. */
export class BackgroundTasks {
  readonly list = new TaggedList<BackgroundTask>()
  /** The whole of errors that a task shows the start of, cleaned of everything secret. */
  readonly #wholeErrors = new Map<string, string>()

  constructor(private readonly assistant: Assistant) {
    // Runs inside the Assistant's constructor, when its computer is set but its sessions aren't
    // open yet. The whole error is split off here, so that rows don't carry it and only errorPage
    // gives it out.
    for (const { wholeError, ...task } of startingTasks(assistant.computer)) {
      this.list.put(task)
      if (wholeError) this.#wholeErrors.set(task.id, wholeError)
    }
  }

  /** Lets several agents work at once; their report comes back to the conversation as a message. */
  startTeam(session: Session, plan: TeamPlan) {
    const at = this.#computer.clock.now()
    const id = `bg-${randomUUID().slice(0, 8)}`
    // Members keep the order of the plan, because advanced pairs the two lists by position.
    const members = plan.members.map(({ label, agentType }, memberIndex) => ({
      label,
      memberIndex,
      agentType,
      tokens: 0,
      toolCalls: 0,
      startedAt: at,
      updatedAt: at,
      done: false,
      log: '',
    }))
    this.#put({
      id,
      status: 'running',
      kind: 'team',
      label: plan.label,
      phase: plan.phase,
      agentCount: members.length,
      createdAt: at,
      startedAt: at,
      updatedAt: at,
      tokens: 0,
      toolCalls: 0,
      log: '',
      members,
      sessionId: session.id,
      world: session.world,
    })
    // Not awaited, so the caller has the id at once. The row must already be listed, as #work
    // gives up when it can't find it.
    void this.#work(id, plan, session)
    return id
  }

  /**
   * Ids that are unknown or already finished are ignored. The row becomes cancelled at once; #work
   * notices after its current wait and returns without a report.
   */
  cancel(id: string) {
    const task = this.list.get(id)
    if (!task || !isActive(task)) return
    const at = this.#computer.clock.now()
    this.#put({ ...task, status: 'cancelled', finishedAt: at, updatedAt: at })
  }

  clearFinished(scope: { world?: string; sessionId?: string }) {
    for (const task of this.list.rows) {
      // A field left out matches everything, and two given fields must both match. An empty scope
      // thus clears every finished task.
      const isMeant =
        (!scope.sessionId || task.sessionId === scope.sessionId) &&
        (!scope.world || task.world === scope.world)
      if (isMeant && !isActive(task)) this.list.remove(task.id)
    }
    this.#computer.notify('__bgtasks__', {})
  }

  /** A part of a task's whole error, counted in characters. */
  errorPage(id: string, offset: number) {
    // Split into code points, so that a page never cuts a surrogate pair in half; offsets count
    // the same way.
    const whole = [...(this.#wholeErrors.get(id) ?? '')]
    if (whole.length === 0)
      return { text: '完整记录未保存', offset, nextOffset: null, totalChars: 0, availability: 'not_saved' }
    // With 9000 characters, the offsets 0 and 4000 lead on to 4000 and 8000, and the page at 8000
    // holds the last 1000 and has null as its next offset.
    const end = Math.min(whole.length, offset + pageCharacters)
    return {
      text: whole.slice(offset, end).join(''),
      offset,
      nextOffset: end < whole.length ? end : null,
      totalChars: whole.length,
      availability: 'available',
    }
  }

  async #work(id: string, plan: TeamPlan, session: Session) {
    // The longest member sets the length. Without members this is -Infinity, so the loop is
    // skipped and the report follows at once.
    const steps = Math.max(...plan.members.map((member) => member.steps.length))
    for (let step = 0; step < steps; step++) {
      await this.#computer.clock.wait(stepMs)
      const task = this.list.get(id)
      // Cancelled or removed during the wait. Going on would write a running row over that.
      if (task?.status !== 'running') return
      this.#put(advanced(task, plan, step, this.#computer.clock.now()))
    }
    // Read again to get the row with the last step in it.
    const task = this.list.get(id)
    if (task?.status !== 'running') return
    const at = this.#computer.clock.now()
    this.#put({ ...task, status: 'done', phase: undefined, finishedAt: at, updatedAt: at })
    this.#report(task, plan.report, session)
  }

  /** Wakes the conversation that started the task. */
  #report({ id, label }: BackgroundTask, report: string, session: Session) {
    // Queued instead of started, because a turn may be under way. In that case drain does nothing
    // now, and the assistant drains the queue when that turn ends; a paused queue keeps the report
    // waiting.
    session.queue.add({ id: `bg-wake:${id}`, text: taskDone(id, label, report), images: [], bgTaskId: id })
    this.assistant.queueChanged(session)
    this.assistant.drain(session)
  }

  #put(task: BackgroundTask) {
    this.list.put(task)
    this.#computer.notify('__bgtasks__', {})
  }

  get #computer(): Computer {
    return this.assistant.computer
  }
}

const isActive = ({ status }: BackgroundTask) =>
  status === 'queued' || status === 'running' || status === 'cancelling'

/**
 * Builds a new row and leaves the old one as it was. Step counts from 0 and is the same for all
 * members.
 */
function advanced(task: BackgroundTask, plan: TeamPlan, step: number, at: number): BackgroundTask {
  const members = task.members!.map((member, i) => {
    const { steps } = plan.members[i]!
    const line = steps[step]
    // A member with fewer steps than the longest has finished earlier and stays as it is.
    if (line === undefined) return member
    // A line of 10 characters adds 1400 + 90 × 10 = 2300 tokens.
    return {
      ...member,
      tokens: member.tokens + 1400 + 90 * line.length,
      toolCalls: member.toolCalls + 1,
      updatedAt: at,
      done: step === steps.length - 1,
      log: `${member.log}${line}\n`,
    }
  })
  // The team's own log mixes the members' lines in plan order, each marked with its label.
  const lines = plan.members.flatMap(({ label, steps }) =>
    steps[step] ? [`[${label}] ${steps[step]}\n`] : [],
  )
  // Totals are summed anew from the members, so they can't drift away from them.
  return {
    ...task,
    members,
    tokens: members.reduce((sum, { tokens }) => sum + tokens, 0),
    toolCalls: members.reduce((sum, { toolCalls }) => sum + toolCalls, 0),
    updatedAt: at,
    log: task.log + lines.join(''),
  }
}

/** A task without the long logs of its members, which a phone asks for when it opens one. */
export const taskRow = ({ members, ...task }: BackgroundTask) => ({
  ...task,
  ...(members && { members: members.map((member) => ({ ...member, log: '' })) }),
})
