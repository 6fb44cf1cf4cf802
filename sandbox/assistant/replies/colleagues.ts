/*
 * Plays both sides of the traffic between assistants. The demos send something out, a task or a
 * short letter, to the first colleague whose conversation this isn't, and do so inside a tool call
 * whose details describe what was sent. The other side answers letters that arrive here, told
 * apart by their opening words; a delegated task is worked through in steps, with a note on its
 * progress before each.
 */
import { randomUUID } from 'node:crypto'
import { filesOf } from '../../computer/files.ts'
import { colleaguesOf } from '../../services/colleagues/state.ts'
import { deliver, handOver } from '../../services/delegations/handOver.ts'
import { delegationsOf, report } from '../../services/delegations/state.ts'
import { peerMessage } from '../history/markers.ts'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'

/** Any colleague but the one whose conversation it is. */
const colleagueFor = ({ assistant, session }: Turn) =>
  colleaguesOf(assistant.computer).find(({ id }) => id !== session.colleagueId)

async function delegate(turn: Turn) {
  const colleague = colleagueFor(turn)
  // Ends before the tool call, since everything after it needs a colleague's name and id.
  if (!colleague) return turn.say(turn.text('这台电脑上没有 AI 同事。', 'There is no AI colleague here.'))
  const { id: colleagueId, name, title } = colleague
  const task = turn.text(
    '把这周的三条进展写成周报，每条一句话，先说结果。',
    'Write this week’s progress up as a report: three points, a sentence each.',
  )
  await turn.use({
    name: 'delegate_to_colleague',
    input: { colleague: name, task },
    // The hand-over happens while the tool runs, because the result has to name the id of a
    // delegation that exists only afterwards.
    result: async () => {
      const { delegation, delivery } = handOver(turn.assistant, turn.session, colleague, task)
      return {
        content: `Handed to ${name} (${delegation.id})`,
        details: {
          kind: 'delegation',
          delegationId: delegation.id,
          colleagueId,
          colleagueName: name,
          colleagueTitle: title,
          task,
          route: 'local',
          delivery,
        },
      }
    },
  })
  await turn.say(
    turn.text(`交给${name}了，有结果我会告诉你。`, `${name} has it. I will tell you what comes of it.`),
  )
}

async function writeToColleague(turn: Turn) {
  const colleague = colleagueFor(turn)
  if (!colleague) return turn.say(turn.text('这台电脑上没有 AI 同事。', 'There is no AI colleague here.'))
  const { name: toName, title: toTitle, sessionId } = colleague
  const text = turn.text('周报的开头可以再轻松一点。', 'The report could open on a lighter note.')
  const path = filesOf(turn.assistant.computer).inHome('Documents/周报.md')
  await turn.use({
    name: 'message_colleague',
    input: { to: toName, text },
    result: async () => {
      const session = turn.assistant.find(sessionId)
      // The hop count and its limit appear again in the details below; both places have to show
      // the same numbers.
      const letter = peerMessage({ id: randomUUID(), from: '助理', hop: 3, most: 400 }, text)
      // Without a session for the colleague nothing is delivered and this stays undefined. Any
      // empty value here is shown as 'queued-busy', any other as 'started'.
      const run = session && deliver(turn.assistant, session, letter)
      return {
        content: `Sent to ${toName}`,
        details: {
          kind: 'colleague-message',
          toName,
          toTitle,
          text,
          hop: 3,
          hopMax: 400,
          files: [
            { path, name: '周报.md', sent: true },
            { path: '/tmp/录屏.mov', name: '录屏.mov', sent: false, reason: 'too-large' },
          ],
          delivery: run ? 'started' : 'queued-busy',
        },
      }
    },
  })
  await turn.say(turn.text(`我跟${toName}说了。`, `I have told ${toName}.`))
}

/** Does what somebody has handed over, and tells how far it is. */
async function doErrand(turn: Turn, letter: string) {
  // Takes what stands between the dot and the closing bracket: "【委派 · d-12】" gives "d-12". The id
  // must not contain blanks, or the pattern finds nothing.
  const id = /^【委派 · (\S+)】/.exec(letter)?.[1]
  const delegation = delegationsOf(turn.assistant.computer.account).find((one) => one.id === id)
  // Does nothing if the delegation isn't known to this account. The errand is then still carried
  // out and answered, only without notes on its progress.
  const tell = (note: string) => delegation && report(delegation, { note })
  // Each note comes before the step that it describes, so it can be read during the 6000 ms which
  // that step takes.
  tell('在翻这周的聊天和提交')
  await turn.use({ name: 'grep', input: { pattern: '进展' }, takesMs: 6000, result: '3 条' })
  tell('三条都找到了，正在写')
  await turn.use({ name: 'write_file', input: { path: '周报.md' }, takesMs: 6000, result: 'ok' })
  await turn.say('写好了，三条都以结果开头，放在 `Documents/周报.md`。')
}

/**
 * Decides which messages reach answerLetter, which tells the same three kinds apart. A new opening
 * added here needs a branch there too, or it gets the reply meant for a colleague's message.
 */
export const letterOpening = /^【(委派 · |委派回执|同事消息 · )/

/** What colleagues and assistants write to each other. */
export async function answerLetter(turn: Turn, letter: string) {
  // A task and a receipt share their first characters; the blank and dot after 委派 keep them apart.
  if (letter.startsWith('【委派 · ')) await doErrand(turn, letter)
  else if (letter.startsWith('【委派回执')) await turn.say('结果回来了：周报已经写好，要我发给大家吗？')
  else await turn.say('好，我把开头改轻松一点。')
}

export const colleagueDemos: readonly Demo[] = [
  {
    words: /派活|委派|delegate/i,
    zh: ['派活', '把一件事交给 AI 同事'],
    en: ['delegate', 'a task for an AI colleague'],
    play: delegate,
  },
  {
    words: /告诉同事|tell a colleague/i,
    zh: ['告诉同事', '给 AI 同事发一条消息'],
    en: ['tell a colleague', 'a message to an AI colleague'],
    play: writeToColleague,
  },
]
