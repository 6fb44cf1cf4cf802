/*
 * Takes a piece of work from the wish to its end. askFor makes it pending, awaiting or denied,
 * decide settles one that awaits its owner, startWaiting sets pending ones running, and goOn walks
 * a running one through timed steps up to `end`. They share the group's list of works and change
 * its objects in place, so a loop notices after each pause that its work was stopped or has asked
 * something. Each change of state is told to the group, and an ended work makes room for the next.
 */
import type { World } from '../../core/world.ts'
import { admit } from '../agentTasks/state.ts'
import { commentBy } from './commentBy.ts'
import { completeLeg, deliver } from './completion.ts'
import { notice, originOf } from './notices.ts'
import { ownerOf, participantAt, participantNamed, workerOf } from './participants.ts'
import type { Comment, GroupChat, Participant, Work } from './records.ts'
import { cardOf, isTask, newId, tell, workbenchOf } from './state.ts'

/**
 * Eight steps of 1500 ms make 12 seconds on the world's clock; a held work halts after five, at
 * 7.5 seconds.
 */
const stepMs = 1500
const lastStep = 8
/** By then it has thought, and uses its tools. */
const heldStep = 5

export const isActive = ({ state }: Work) =>
  state === 'running' || state === 'pending' || state === 'awaiting'
/**
 * A running work with an open question isn't live: its loop stops, though its worker still counts
 * as busy.
 */
export const isLive = ({ questionId, state }: Work) => state === 'running' && !questionId

interface Wish extends Pick<Work, 'batch' | 'cardId' | 'isFollowup'> {
  /** What asks for it. */
  comment: Comment
}

/** Somebody wants a colleague or a bot to do something; its owner may have to allow it. */
export function askFor(world: World, chat: GroupChat, who: Participant, { comment, ...wish }: Wish): Work {
  // Whoever has no agent in this group, as anyone of another kind than 'ai', gets the policy
  // 'always', so the work is pending at once and no owner is asked.
  const agent = chat.group.agents.find(({ colleagueId }) => who.kind === 'ai' && colleagueId === who.id)
  const policy = agent ? admit(chat, agent, comment.author.name) : 'always'
  const work: Work = {
    ...wish,
    isHeld: workbenchOf(chat).isHeld,
    id: newId('work'),
    worker: workerOf(who),
    commentId: comment.id,
    requester: comment.author.name,
    request: comment.text,
    state: policy === 'always' ? 'pending' : policy === 'ask' ? 'awaiting' : 'denied',
    step: 0,
    startedAt: 0,
    isGone: false,
  }
  workbenchOf(chat).works.push(work)
  if (work.state === 'awaiting')
    notice(world, agent?.owner, { kind: 'approval', conv: chat.id, ...originOf(work.cardId) })
  tellOf(world, chat, work)
  startWaiting(world, chat)
  return work
}

/** Everybody does one thing at a time on a card and in a batch. */
function startWaiting(world: World, chat: GroupChat) {
  const { works } = workbenchOf(chat)
  // Works are taken in the order in which they were asked for. Each is marked running before the
  // next is looked at, so of two pending works of one worker on one card only the first starts.
  for (const work of works) {
    const isBusy = works.some(
      (other) =>
        other.state === 'running' &&
        other.worker === work.worker &&
        (other.cardId === work.cardId || (work.batch !== undefined && other.batch?.id === work.batch.id)),
    )
    if (work.state !== 'pending' || isBusy) continue
    Object.assign(work, { state: 'running', startedAt: world.clock.now() })
    tellOf(world, chat, work)
    void goOn(world, chat, work)
  }
}

async function goOn(world: World, chat: GroupChat, work: Work) {
  while (work.step < (work.isHeld ? heldStep : lastStep)) {
    await world.clock.wait(stepMs)
    if (!isLive(work)) return
    work.step++
  }
  // A held work leaves the loop at step 5 and is still running. `answer` starts a new loop, which
  // goes on from the step reached.
  if (isLive(work) && !work.isHeld) end(world, chat, work, 'done')
}

/** The owner of a colleague has decided. */
export function decide(world: World, chat: GroupChat, work: Work, isAllowed: boolean) {
  // The hold is read again, since it may have changed while the owner was deciding.
  Object.assign(work, { state: isAllowed ? 'pending' : 'denied', isHeld: workbenchOf(chat).isHeld })
  tellOf(world, chat, work)
  startWaiting(world, chat)
}

/** A colleague needs to know something before it goes on. */
export function ask(world: World, chat: GroupChat, work: Work, question: string) {
  // speak gives nothing when the card or the worker can't be found; then questionId stays
  // undefined and the work goes on without an answer.
  work.questionId = speak(world, chat, work, question)?.id
  tellOf(world, chat, work)
}

/** Somebody has answered it. */
export function answer(world: World, chat: GroupChat, work: Work) {
  delete work.questionId
  work.isHeld = workbenchOf(chat).isHeld
  tellOf(world, chat, work)
  void goOn(world, chat, work)
}

type End = 'cancelled' | 'done' | 'failed'

export function end(world: World, chat: GroupChat, work: Work, state: End) {
  // This has to come before startWaiting below, which would otherwise find the worker still busy
  // and leave the next work pending.
  work.state = state
  delete work.questionId
  if (state === 'done') {
    const deliverable = deliver(world, chat, work)
    const words = deliverable
      ? `做好了，成果在这里：${deliverable.title}`
      : '做好了，要点如下：\n\n- 数字已核对\n- 三家店都在里面'
    const reply = speak(world, chat, work, words)
    if (reply) completeLeg(world, chat, work, reply)
  }
  tellOf(world, chat, work)
  startWaiting(world, chat)
}

/** Says something in answer to whoever has asked for the work. */
function speak(world: World, chat: GroupChat, work: Work, text: string) {
  const card = cardOf(chat, work.cardId)
  const author = participantNamed(world, chat, participantAt(work.worker))
  if (!card || !author) return undefined
  const comment = commentBy(world, author, { text, mentions: [], targetId: work.commentId })
  card.comments.push(comment)
  notice(world, work.requester, { kind: 'reply', conv: chat.id, ...originOf(card.id) })
  return comment
}

function tellOf(world: World, chat: GroupChat, { cardId, worker }: Work) {
  tell(world, chat, 'agent-status')
  // A task's row shows the state of its work, so whoever shows tasks has to hear of it too.
  if (isTask({ id: cardId })) tell(world, chat, 'workbench-tasks')
  if (!worker.startsWith('bot:')) return
  for (const { username } of chat.members) {
    const account = world.accounts.get(username)
    if (account) world.relay.push(account, { t: 'im', event: 'bot-runtime' })
  }
}

/** What the comments of a card show of the work that they have started. */
export const approvalsOf = (chat: GroupChat, commentId: string, reader: string) =>
  workbenchOf(chat)
    .works.filter(
      (work) => work.commentId === commentId && work.isFollowup && !work.worker.startsWith('bot:'),
    )
    // Nobody has approved what was taken back.
    .filter((work) => !work.isGone || work.state === 'awaiting')
    .map((work) => ({
      colleagueId: work.worker,
      taskId: work.id,
      status: work.state === 'awaiting' || work.state === 'denied' ? work.state : 'approved',
      canDecide: work.state === 'awaiting' && ownerOf(chat, work.worker) === reader,
      workState: work.state,
      waitingForReply: work.questionId !== undefined,
    }))
