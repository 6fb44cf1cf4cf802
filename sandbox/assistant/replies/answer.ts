/*
 * Chooses the reply to one message. The text is first freed of what surrounds it, such as the
 * notes of a call or the line above a voice transcript, and then goes through a chain of tests in
 * which the first match wins. Messages in a fixed written form are tested before the demo words,
 * greetings and thanks, because they may contain such words themselves. What matches nothing ends
 * in a reply that says so.
 */
import type { Answer } from '../assistant.ts'
import type { Turn } from '../turn.ts'
import { answerCaller, callTaskOf } from './call.ts'
import { answerLetter, letterOpening } from './colleagues.ts'
import { deliberate } from './deliberation.ts'
import { demos, greeting } from './greeting.ts'
import { operatePhone } from './onPhone.ts'
import { answerPhoneReport, phoneReportOf } from './phone.ts'

/** Longer messages are about something; a word in them asks for nothing. */
const longestRequest = 24

const isTaskReport = /^\[(后台任务|\d+ 个后台任务)/
const isReview = /^Review the current uncommitted changes/

export const answer: Answer = async (turn, text) => {
  await deliberate(turn)
  // These sessions skip the whole chain and get the text as it came, with nothing stripped.
  if (turn.session.id.startsWith('wsphone-')) return operatePhone(turn, text)
  const task = callTaskOf(text)
  // Only a missing task falls back to the spoken text. A task with an empty question keeps '',
  // passes the tests on the wording and still reaches the caller's branch, where a withdrawal is
  // answered.
  const wanted = task?.question ?? spoken(text).trim()
  const report = phoneReportOf(wanted)
  // The first demo in the list wins, so its order matters. The value is false for a long message
  // and undefined when no word fits; both let the chain go on.
  const demo = wanted.length <= longestRequest && demos.find(({ words }) => words.test(wanted))
  // Letters have to come before demos: a short one that opens with "【委派 · " also contains 委派, the
  // word that starts the delegation demo.
  if (isTaskReport.test(wanted)) await takeReport(turn, wanted)
  else if (report) await answerPhoneReport(turn, report)
  else if (letterOpening.test(wanted)) await answerLetter(turn, wanted)
  else if (isReview.test(wanted)) await review(turn)
  else if (demo) await demo.play(turn, wanted)
  else if (task) await answerCaller(turn, wanted, task.withdrawn)
  else if (/^(你好|您好|嗨|帮助|hi\b|hello|hey\b|help)/i.test(wanted))
    await turn.say(greeting(turn.isChinese))
  else if (/谢|thank/i.test(wanted))
    await turn.say(
      turn.text('不客气。还有什么要一起看的吗？', "You're welcome. Anything else we should look at?"),
    )
  else if (/^(继续|continue)/i.test(wanted)) await goOn(turn)
  else await reflect(turn, wanted)
}

/** What somebody said, without the note above it that tells how it was written down. */
const spoken = (text: string) => text.replace(/^\[(?:语音转写|Voice transcript) — .*\]\n/, '')

/**
 * Quotes the second line of the report, below its bracketed heading, or nothing if there is just
 * one line.
 */
const takeReport = (turn: Turn, report: string) =>
  turn.say(`后台的工作做完了：${report.split('\n')[1] ?? ''}\n\n要不要现在就看一遍改动？`)

async function review(turn: Turn) {
  // The results are fixed texts, so the finding below fits this diff and has to be changed
  // together with it.
  await turn.use(
    { name: 'bash', input: { command: 'git status --short' }, result: ' M src/notes.js' },
    {
      name: 'bash',
      input: { command: 'git diff' },
      result:
        '-  return notes.find((note) => note.name == name)\n+  return notes.find((note) => note.name === name)',
    },
  )
  await turn.say(
    '### Low\n\n- `src/notes.js:3`: `name` may be `undefined` when the route has no parameter; the search then finds nothing and says nothing. Return early with a message.\n\nNo critical, high or medium findings. **Verdict: good to commit.**',
  )
}

const goOn = (turn: Turn) =>
  turn.say(
    turn.text(
      '好，接着刚才的做。上一步已经存好了，没有丢东西。',
      'Right, on from where we stopped. The last step was saved; nothing is lost.',
    ),
  )

const placeBlock = /```tovra-location\n(.*)\n```\n*/g
const nameOfPlace = (place: string) => JSON.parse(place).name ?? ''

/** For everything that it has no answer to, which it says. */
async function reflect(turn: Turn, text: string) {
  // Places are replaced by their names before the text is split; otherwise a message that opens
  // with a place would have the code fence as its first line.
  const [first = ''] = text.replace(placeBlock, (_, place) => nameOfPlace(place)).split('\n')
  // A line of 30 characters is quoted whole; one of 31 is cut to 30 and gets an ellipsis.
  const topic = first.length > 30 ? `${first.slice(0, 30)}…` : first
  await turn.think(
    turn.text(
      '这句话不在我会演示的内容里，照实说，再给几个方向。',
      'I have nothing prepared for this. I will say so and offer a few directions.',
    ),
  )
  await turn.say(
    turn.text(
      `收到：「${topic}」。\n\n我是沙盒里的模拟助理，没有真的模型，所以答不了具体的问题。不过消息会照常保存、同步和排队。\n\n可以试试 **表格**、**工具** 或 **权限**，说「帮助」能看到全部。`,
      `Got it: “${topic}”.\n\nI am the sandbox's simulated assistant. There is no model behind me, so I can't answer real questions, but your messages are stored, synced and queued like any other.\n\nTry **table**, **tools** or **permission**, or say “help” for the whole list.`,
    ),
  )
}
