/*
 * Answers a question about a space of a group with a short report, and carries out a wish if the
 * question is worded as one. The request is checked in full before the wait, then act may change
 * the tasks, and only then does snapshotOf count. The words of the answer and the snapshot beside
 * it come from the same counts. Earlier messages are limited in number but have no influence on
 * the answer.
 */
import { type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { attachmentsOf } from './attachments.ts'
import type { GroupChat, Space, Task } from './records.ts'
import { contentsOf, spaceOf } from './spaces.ts'
import { groupOf, newId, tell, workbenchOf } from './state.ts'

const thinkingMs = 3000
/**
 * Both limits are inclusive: ten earlier messages pass, and an eleventh refuses the whole
 * question.
 */
const mostBefore = 10
const mostFiles = 4

/**
 * What was tried for a wish. A wish that was understood but found no task has ok false and a
 * detail, whereas a question without a wish yields no action at all.
 */
interface Action {
  tool: string
  label: string
  ok: boolean
  detail?: string
}

export const assistantEndpoints: Endpoints = {
  /** Tells how things stand, and adds or completes a task for whoever wants that. */
  'POST /app/im/workbench-assistant': signedIn(
    {
      body: object({
        conv: text,
        workbenchId: optional(text),
        question: anyText,
        history: listOf(object({ role: oneOf('assistant', 'user'), text })),
        fileIds: optional(listOf(text)),
        locale: oneOf('en', 'en-US', 'zh', 'zh-CN'),
      }),
    },
    async (visit) => {
      const { conv, fileIds = [], history, locale, question, workbenchId = '' } = visit.body
      const chat = groupOf(visit, conv)
      const space = spaceOf(visit, chat, workbenchId)
      const files = attachmentsOf(visit.world, fileIds)
      // Blanks at either end are refused, not cut off, so the patterns in wishes can count on a
      // question that starts with its first word.
      if (question !== question.trim()) throw new ShapeError('body.question must be trimmed')
      // Files alone are enough of a question.
      if (!question && files.length === 0) throw new ShapeError('a question needs words or files')
      if (history.length > mostBefore || files.length > mostFiles)
        throw new ShapeError(`at most ${mostBefore} earlier messages and ${mostFiles} files come along`)
      await visit.world.clock.wait(thinkingMs)
      // The action has to come before the snapshot: with four open tasks, a question that adds one
      // is answered with five.
      const action = act(visit, chat, space, question)
      const snapshot = snapshotOf(visit, chat, space)
      const isEnglish = locale.startsWith('en')
      const { openTasks, results, runningAgents } = snapshot
      const state = isEnglish
        ? `**${openTasks}** open tasks, ${results} results, ${runningAgents} at work.`
        : `未完成的任务 **${openTasks}** 项，成果 ${results} 项，${runningAgents} 位同事正在干活。`
      const seen =
        files.length > 0 && (isEnglish ? `I have looked at ${files[0]!.name}.` : `看过了 ${files[0]!.name}。`)
      const done = action && (isEnglish ? 'Done.' : action.ok ? '办好了。' : '没办成。')
      // Parts that don't apply are false or undefined and drop out before joining, so no blank
      // paragraphs are left. The actions field is absent when nothing was wished for.
      return {
        answer: [done, seen, state].filter(Boolean).join('\n\n'),
        generatedAt: visit.world.clock.now(),
        modelLabel: 'Swift',
        snapshot,
        ...(action && { actions: [action] }),
      }
    },
  ),
}

/**
 * A wish must open the question, and what follows the optional colon or blanks is captured: "add a
 * task: Call the bakery" gives "Call the bakery". The dot stops at a line break, so a text that
 * runs over several lines is no wish.
 */
const wishes = {
  add: /^(?:(?:请|帮我)?(?:新建|创建|添加|记)(?:一项|一个|个)?任务|(?:add|create) (?:a )?task)[：:\s]*(.+)$/i,
  complete: /^(?:(?:请|帮我)?完成任务|complete (?:the )?task)[：:\s]*(.+)$/i,
}

function act(visit: SignedInVisit, chat: GroupChat, space: Space, question: string): Action | undefined {
  const { say, world } = visit
  const { tasks } = workbenchOf(chat)
  const added = wishes.add.exec(question)?.[1]
  const completed = wishes.complete.exec(question)?.[1]
  if (added) {
    // New tasks go to the front, so a search from the start meets the newest first.
    tasks.unshift(newTask(added, space, world.clock.now()))
    tell(world, chat, 'workbench-tasks')
    return { tool: 'create_task', label: say(`新建任务「${added}」`, `Created "${added}"`), ok: true }
  }
  if (!completed) return undefined
  const label = say(`完成任务「${completed}」`, `Completed "${completed}"`)
  // Part of the text is enough, in matching case, and the first open task in the list wins:
  // "complete task bakery" finds "Call the bakery".
  const task = tasks.find((candidate) => !candidate.done && candidate.text.includes(completed))
  if (!task) return { tool: 'complete_task', label, ok: false, detail: say('没有这项任务', 'No such task') }
  // The revision rises together with the change, as it does in completeLeg.
  Object.assign(task, { done: true, revision: task.revision + 1 })
  tell(world, chat, 'workbench-tasks')
  return { tool: 'complete_task', label, ok: true }
}

/**
 * The wb prefix carries meaning: originOf, contextOf and the activity list take a card for a task
 * when its id starts with "wb-". A new task belongs to the given space and has nobody assigned.
 */
const newTask = (words: string, { id: workbenchId }: Space, createdAt: number): Task => ({
  id: newId('wb'),
  revision: 0,
  text: words,
  createdAt,
  done: false,
  completionId: null,
  legs: [],
  attachments: [],
  deliverables: [],
  workbenchId,
  comments: [],
})

function snapshotOf({ world }: SignedInVisit, chat: GroupChat, space: Space) {
  const { awaiting, done, open, results, running } = contentsOf(chat, space)
  // This is 24 hours back from the world's clock, not the start of a calendar day. Only comments
  // on results are counted against it.
  const yesterday = world.clock.now() - 86_400_000
  const comments = results.flatMap((result) => result.comments)
  return {
    spaceName: space.name,
    openTasks: open.length,
    doneTasks: done.length,
    results: results.length,
    runningAgents: running.length,
    awaitingApprovals: awaiting.length,
    recentComments: comments.filter(({ createdAt }) => createdAt > yesterday).length,
  }
}
