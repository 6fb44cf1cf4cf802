/*
 * Chooses the words around the field for a note on a task. `taskNoteMode` reduces the task to one
 * of five modes, `activeAssigneeNames` finds who is at work, and `noteWords` joins the two by
 * filling the names into the mode's row in a fixed table. Beside this path, `questionIn` finds
 * what a waiting assignee last said, and the exported `takesNotes` tells whether a note would
 * reach anybody. Nothing is stored here; each result follows from the arguments.
 */
import { fillPlaceholders } from '#i18n/locale.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { isSame } from '../../discussion/replyTarget.ts'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'
import { taskLegs } from '../taskLegs.ts'

/** What becomes of a note, by how the task stands. It changes the words alone. */
type TaskNoteMode = 'ai-running' | 'ai-waiting' | 'bot-running' | 'human-open' | 'done'

/**
 * The first check that fits wins, so the order is the rule: done, waiting, running, bot, and
 * people for all the rest.
 */
export function taskNoteMode(task: WorkbenchTask): TaskNoteMode {
  const { assignee, done, work } = task
  if (done) return 'done'
  const open = taskLegs(task).filter((leg) => !leg.done)
  // Asked before running, since work that waits for a reply can still have the state 'running'.
  if (work?.waitingForReply || open.some((leg) => leg.work?.waitingForReply)) return 'ai-waiting'
  // Hides the exported function of the same name and is narrower: only AI legs that run, are
  // pending or can be answered.
  const takesNotes = open.some(
    (leg) =>
      leg.assignee.kind === 'ai' &&
      (leg.work?.state === 'running' || leg.work?.state === 'pending' || leg.work?.canAnswer),
  )
  if (takesNotes || work?.canAnswer) return 'ai-running'
  const isBots = assignee?.kind === 'bot' || open.some((leg) => leg.assignee.kind === 'bot')
  return isBots ? 'bot-running' : 'human-open'
}

/** The last words of whoever waits for an answer. */
export function questionIn(task: WorkbenchTask, newestFirst: readonly ResultComment[]) {
  // With nobody waiting this is empty, and the result is undefined.
  const asking = taskLegs(task).filter(({ done, work }) => !done && work?.waitingForReply)
  // The replies must come newest first; `find` then gives the latest words of anyone who waits.
  return newestFirst.find(({ author }) => asking.some(({ assignee }) => isSame(assignee, author)))
}

/** Nobody reads notes to an open task that nobody has. */
export const takesNotes = (task: WorkbenchTask) =>
  task.done ||
  taskLegs(task).length > 0 ||
  task.work?.canAnswer === true ||
  task.assignments.some((leg) => !leg.done && leg.work?.canAnswer)

export function activeAssigneeNames(task: WorkbenchTask, members: readonly GroupRosterEntry[]) {
  if (task.done) return []
  const open = taskLegs(task).filter((leg) => !leg.done)
  // The task's own assignee counts only when no leg is open; without one the list is empty.
  const workers = open.length > 0 ? open.map(({ assignee }) => assignee) : (task.assignee ?? [])
  // Somebody the roster doesn't know is shown by id, so nobody who works is left out.
  return [workers].flat().map((worker) => findRosterMember(members, worker)?.name ?? worker.id)
}

/** With names and without. */
type Named = readonly [named: string, unnamed: string]

/**
 * Texts with `Named` have a second wording for when no name is known. `submit` is spread into the
 * translator, so its English part may be missing.
 */
interface Words {
  icon: IconName
  hint: Named
  trigger: string
  submit: readonly [chinese: string, english?: string]
  placeholder: Named
  banner?: { tag: string; text: Named }
}

/**
 * For texts without a place for names, where both wordings are equal.
 */
const same = (text: string): Named => [text, text]

const words: Record<TaskNoteMode, Words> = {
  'ai-running': {
    icon: 'sparkles',
    hint: ['中途补充要求给 {names}（实时插话注入）…', '中途补充要求给 AI 同事（实时插话注入）…'],
    trigger: '补充',
    submit: ['发送补充'],
    placeholder: ['输入补充要求，将直接插话注入 {names} 当前执行…', '输入补充要求，将直接插话注入当前执行…'],
    banner: {
      tag: '实时插话',
      text: ['直接注入 {names} 当前执行队列，不中断任务', '直接注入当前执行队列，不中断任务'],
    },
  },
  'ai-waiting': {
    icon: 'sparkles',
    hint: ['回复 {names} 的提问并继续执行…', '回复的提问并继续执行…'],
    trigger: '回复',
    submit: ['发送回复'],
    placeholder: ['回复后 {names} 将立即继续执行…', '回复后将立即继续执行…'],
    banner: {
      tag: '继续执行',
      text: ['发送后立即唤醒 {names} 继续处理', '发送后立即唤醒继续处理'],
    },
  },
  'bot-running': {
    icon: 'clock',
    hint: ['补充要求给 {names}（本轮结束后自动续跑）…', '补充要求给机器人（本轮结束后自动续跑）…'],
    trigger: '补充',
    submit: ['发送补充', 'Queue note'],
    placeholder: [
      '输入补充说明，{names} 完成本轮后在同一会话自动续跑…',
      '输入补充说明，完成本轮后在同一会话自动续跑…',
    ],
    banner: {
      tag: '排队补充',
      text: ['记入讨论区，{names} 本轮结束后在同一会话自动跟进', '记入讨论区，本轮结束后在同一会话自动跟进'],
    },
  },
  'human-open': {
    icon: 'quote',
    hint: same('补充任务说明，或 @ 成员讨论…'),
    trigger: '补充',
    submit: ['发布补充'],
    placeholder: same('补充任务说明，可 @ 成员讨论…'),
  },
  done: {
    icon: 'quote',
    hint: same('新开讨论，可 @ 多位同事…'),
    trigger: '批注',
    submit: ['发布批注'],
    placeholder: same('新开讨论，可 @ 多位同事…'),
  },
}

const mostNamed = 2

/** The composer's words, with the names of those who are at work. */
export function noteWords(
  mode: TaskNoteMode,
  names: readonly string[],
  isEnglish: boolean,
  tr: WorkbenchTranslate,
) {
  const { banner, hint, icon, placeholder, submit, trigger } = words[mode]
  const first = names.slice(0, mostNamed).join(isEnglish ? ', ' : '、')
  // Three names 甲, 乙, 丙 become '甲、乙 等'; two are listed as they are.
  const listed =
    names.length > mostNamed ? fillPlaceholders(tr('{names} 等', '{names}…'), { names: first }) : first
  // An empty list picks the unnamed wording. The names are put in by a function, because in a
  // plain replacement string a '$' within a name could be read as a pattern.
  const say = ([named, unnamed]: Named) => (listed ? tr(named).replace('{names}', () => listed) : tr(unnamed))
  return {
    icon,
    hint: say(hint),
    trigger: tr(trigger),
    submit: tr(...submit),
    placeholder: say(placeholder),
    ...(banner && { banner: { tag: tr(banner.tag), text: say(banner.text) } }),
  }
}
