/*
 * Shows the agent tasks of a chat and lets people approve, answer or cancel them. A waiting task
 * is resumed through its own goOn callback, while a refusal or a cancellation ends it through
 * finish. The handlers that change a task look it up by id among the asker's chats, and the view
 * works out for each asker what they may do with it.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, flag, listOf, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { chatOf } from '../messaging/endpoints.ts'
import { isOver, isReachable, type Task, tasksOf } from './state.ts'
import { finish } from './work.ts'

export const taskEndpoints: Endpoints = {
  'GET /app/im/agent/status': signedIn({ query: object({ conv: text, v: oneOf('3') }) }, (visit) => ({
    active: tasksOf(chatOf(visit, visit.query.conv)).rows.map((task) => view(visit, task)),
  })),

  'POST /app/im/agent/approval': signedIn({ body: object({ taskId: text, allow: flag }) }, (visit) => {
    const { account, body, say, world } = visit
    const { chat, task } = taskOf(visit, body.taskId)
    if (task.owner !== account.name)
      throw new Decline(403, say('只有主人能同意', 'Only the owner can allow this'))
    // Only a waiting task can be decided; any other status gives a 409, so a task that has moved
    // on isn't resumed or denied again.
    if (task.status !== 'awaiting')
      throw new Decline(409, say('这一单已经处理过了', 'This was decided already'))
    // Approval has no words of its own, so the task goes on with an empty text.
    if (body.allow) task.goOn?.('')
    else finish(world, chat, task, 'denied')
  }),

  'POST /app/im/agent/answer': signedIn(
    {
      body: object({
        taskId: text,
        questionId: text,
        allow: optional(flag),
        answer: optional(anyText),
        answers: optional(listOf(text)),
        freeText: optional(text),
      }),
    },
    (visit) => {
      const { account, body, say } = visit
      const { allow, answer, questionId } = body
      const { task } = taskOf(visit, body.taskId)
      // Compares with the question that is open now. A second answer finds none, and an answer to
      // an earlier question finds another id; both get the 404.
      if (task.ask?.questionId !== questionId)
        throw new Decline(404, say('问题已经有答案了', 'This was answered already'))
      if (!mayAnswer(task, account.name))
        throw new Decline(403, say('这个问题不是问你的', 'This question is for somebody else'))
      const isPermission = task.ask.kind === 'permission'
      // A permission is tested against undefined because false is a valid decision, while an empty
      // answer to a question counts as missing.
      if (isPermission ? allow === undefined : !answer)
        throw new ShapeError(`body has no ${isPermission ? 'allow' : 'answer'}`)
      // Cleared before the task goes on: if goOn put a new question on the task, deleting
      // afterwards would erase that one.
      delete task.ask
      // A text that came along is passed on even for a permission; without one the decision itself
      // is put into words.
      task.goOn?.(answer ?? (allow ? '同意了' : '没有同意'))
    },
  ),

  'POST /app/im/agent/cancel': signedIn({ body: object({ taskId: text }) }, (visit) => {
    const { chat, task } = taskOf(visit, visit.body.taskId)
    if (isOver(task)) throw new Decline(404, visit.say('这一单已经结束', 'This task is over'))
    finish(visit.world, chat, task, 'cancelled')
  }),
}

function taskOf({ account, say, world }: SignedInVisit, taskId: string) {
  // Searches only the asker's chats, so a task in somebody else's chat gives the same 404 as an id
  // that doesn't exist.
  for (const chat of chatsOf(world).of(account)) {
    const task = tasksOf(chat).rows.find((row) => row.taskId === taskId)
    if (task) return { chat, task }
  }
  throw new Decline(404, say('没有这一单', 'No such task'))
}

/** Its owner decides what a colleague may do; a question is for whoever asked for help as well. */
const mayAnswer = ({ ask, owner, requester }: Task, name: string) =>
  name === owner || (ask?.kind === 'question' && name === requester)

function view({ account, world }: SignedInVisit, task: Task) {
  // Takes out what must not go into the reply as it is: the goOn callback, the raw times, and the
  // question, which comes back as pendingAsk with what this asker may do.
  const { ask, endedAt, goOn: _, madeAt, owner, startedAt, ...shown } = task
  const now = world.clock.now()
  // A running task is measured against now: started at 1000 and seen at 4000, it took 3000 so far.
  // Once endedAt is set tookMs stands still, while sinceMs keeps growing.
  const isLive = endedAt === undefined
  return {
    ...shown,
    title: '',
    isBot: task.colleagueId.startsWith('bot:'),
    hostOnline: isReachable(world, task),
    ownerUsername: owner,
    canApprove: task.status === 'awaiting' && owner === account.name,
    canCancel: isLive && [owner, task.requester].includes(account.name),
    sinceMs: now - madeAt,
    ...(startedAt !== undefined && { tookMs: (endedAt ?? now) - startedAt }),
    ...(task.steps.length > 0 && {
      currentAction: { type: task.steps.at(-1)!.type, label: task.detail },
    }),
    ...(ask && { pendingAsk: { ...ask, canAnswer: mayAnswer(task, account.name), waitingOn: owner } }),
  }
}
