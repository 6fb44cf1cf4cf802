/*
 * Derives everything there is to see of a piece of work from its step number, with fixed texts. As
 * the step rises, streamOf adds thoughts, then tools, then a growing reply; sessionOf wraps the
 * stream of the newest work together with jobs for all works, and phaseOf reduces the step to one
 * phase and label. Nothing is stored here, so the same work at the same step gives the same
 * picture.
 */
import type { Work } from './records.ts'

/** What there is to see of a colleague at each step of its work. */
const thoughts = '先看群里说了什么，再核对三家店的数字。湖滨的周六要单独看。'
const reply =
  '湖滨本周 **4210**，比上周多 5.8%。武林少了一些，原因在周三的雨。\n\n- 周六最多\n- 详细数字在附件里'

/**
 * A tool runs during the step in its from field and is done at any later one, so at step 4 the
 * first is done, the second runs and the third isn't listed.
 */
const tools = [
  { id: 'tool-1', name: 'read', label: 'reports/week-23.md', from: 3 },
  { id: 'tool-2', name: 'search', label: '退款', from: 4 },
  { id: 'tool-3', name: 'edit', label: 'reports/week-24.md', from: 5 },
]
const answersFrom = 6

/** The request as it reaches a colleague's session. */
function contextOf({ cardId, request, requester }: Work) {
  const isTask = cardId.startsWith('wb-')
  const header = isTask ? '【来自工作台任务面板】' : '【来自工作台成果评论区】'
  const origin = { kind: isTask ? 'group-workbench-task' : 'group-result-comment', author: requester }
  return `${header}\n${JSON.stringify({ origin, request })}`
}

export function streamOf(work: Work) {
  const { startedAt, step } = work
  const used = tools.filter(({ from }) => step >= from)
  // The reply grows by thirds: step 6 shows one third, step 7 two and step 8 all of it, and beyond
  // that slice stops at the end. Before step 6 the length is zero or negative, which does no harm
  // because the text is used only from answersFrom on.
  const written = reply.slice(0, Math.ceil((reply.length * (step - answersFrom + 1)) / 3))
  return [
    { kind: 'context', text: contextOf(work), at: startedAt },
    ...(step > 0 ? [{ kind: 'thinking', text: thoughts.slice(0, step * 15), live: step < 3 }] : []),
    ...used.map(({ from, id, name }) => ({
      kind: 'tool',
      id,
      name,
      status: step === from ? 'running' : 'done',
    })),
    ...(step >= answersFrom ? [{ kind: 'text', text: written, live: true, at: startedAt + 9000 }] : []),
  ]
}

/** What a colleague's own computer tells of everything that it does. */
export function sessionOf(works: readonly Work[]) {
  // The last work in the list counts as the newest, and its step sets the tools and the members of
  // all jobs. An empty list gives step 0 and an empty stream.
  const [newest] = works.toReversed()
  const step = newest?.step ?? 0
  const isTeam = step >= 5
  // Members finish one by one: none at step 3, the first at step 4, two at step 5 and all three
  // from step 6.
  return {
    inProgress: works.length > 0,
    stream: newest ? streamOf(newest) : [],
    tools: tools.filter(({ from }) => step >= from).map(({ name }) => name),
    jobs: works.map(({ cardId, request }) => ({
      label: request || '看看附件',
      status: 'running',
      kind: 'team',
      ...(cardId.startsWith('wb-') && { groupTaskId: cardId }),
      members: ['湖滨店', '武林店', '北站店'].map((label, at) => ({ label, done: at < step - 3 })),
    })),
    processes: isTeam ? [{ label: '导出对账表', status: 'running' }] : [],
    children: isTeam ? [{ label: '核对湖滨店', status: 'running' }] : [],
    servicesUnreadable: false,
  }
}

/** As coarsely as a bot's program tells it. */
export function phaseOf({ step }: Work) {
  // The step is the index into this list, and everything from 6 on stays at the last entry.
  const [phase, label] = [
    ['starting', '正在接入'],
    ['thinking', '正在想怎么做'],
    ['thinking', '正在想怎么做'],
    ['tool', '正在读 README.md'],
    ['tool', '正在跑测试'],
    ['subagent', '两个子代理在核对'],
    ['writing', '正在整理回复'],
  ][Math.min(step, 6)]!
  return { phase, label }
}
