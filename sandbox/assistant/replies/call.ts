import { filesOf } from '../../computer/files.ts'
import type { Turn } from '../turn.ts'

const heading = '# 本次电话任务\n'
const snippets = '\n\n# 本次通话的最近片段'

/** What somebody asked for during a call, without the notes around it. */
export function callTaskOf(text: string) {
  if (!text.startsWith(heading)) return undefined
  const [task = ''] = text.slice(heading.length).split(snippets)
  const [header = '', withdrawn] = /^编号 #\d+(?: · (?:关于 #\d+|撤回 #(\d+)))?\n/.exec(task) ?? []
  return { question: task.slice(header.length).trim(), withdrawn }
}

/** Answers that are listened to are short, and come after a look at something. */
export async function answerCaller(turn: Turn, question: string, withdrawn: string | undefined) {
  if (withdrawn) return turn.say(`好，${withdrawn} 号那件停下来了，已经改的都还原了。`)
  const files = filesOf(turn.assistant.computer)
  const path = files.inHome('Documents/周报.md')
  await turn.use(
    {
      name: 'read_file',
      input: { path },
      takesMs: 1600,
      result: files.has(path) ? String(files.read(path)) : '',
    },
    { name: 'bash', input: { command: 'git log --oneline -5' }, takesMs: 1600, result: 'e91c2d0 离线重连' },
  )
  const topics = [question, ...takeTasks(turn)].map((asked) => `「${[...asked].slice(0, 16).join('')}」`)
  await turn.say(
    `你问的${topics.join('和')}，我看过了：周报写到第三段，离线重连和登录页都做完了，还差下周的安排。`,
  )
}

/** What the caller asked for meanwhile is answered along with the rest. */
function takeTasks({ unanswered }: Turn) {
  const tasks = unanswered.map(callTaskOf)
  if (tasks.some((task) => !task || task.withdrawn)) return []
  unanswered.length = 0
  return tasks.map((task) => task!.question)
}
