/*
 * Plays the agent's side of a turn from fixed scripts. `answer` picks one by a word in the prompt,
 * or else the plain `work`, and the script drives the turn it is given through `say`, `use` and
 * `ask`. Stopping a turn makes the awaited step throw, so the scripts need no check for it, but
 * they have to await each step. What they say is Chinese or English, depending on the prompt.
 */
import { Refusal } from '../../computer/method.ts'
import type { ClaudeTurn } from './ClaudeTurn.ts'

/** What the agent does when a short message has one of these words. */
const demos: { words: RegExp; play: (turn: ClaudeTurn) => Promise<void> }[] = [
  { words: /权限|permission/i, play: askLeave },
  { words: /问我|ask me/i, play: askQuestions },
  { words: /出错|fail/i, play: fail },
  { words: /慢|slow/i, play: takeLong },
]

/**
 * Counted in UTF-16 units. "fix the slow search on the start page" has 37, so it gets the usual
 * work in spite of its "slow".
 */
const longestRequest = 24

export async function answer(turn: ClaudeTurn) {
  // The first match in the list wins: a prompt with both "permission" and "fail" asks for leave.
  const demo = turn.prompt.length <= longestRequest && demos.find(({ words }) => words.test(turn.prompt))
  await (demo ? demo.play(turn) : work(turn))
}

async function work(turn: ClaudeTurn) {
  await turn.say(turn.text('我先看看相关的代码。', 'Let me look at the code first.'))
  // Each `use` adds a text to the transcript, as each `say` does, so this script leaves five
  // entries.
  await turn.use('Grep', { pattern: 'open\\(' })
  await turn.use('Read', { file_path: 'src/notes.js' })
  await turn.use('Bash', { command: 'npm test' }, 2500)
  await turn.say(
    turn.text(
      '看完了：\n\n- `open` 只在 **src/main.js** 里用到\n- 4 个测试都通过\n\n需要我直接动手改，就告诉我改哪里。\n\n说「权限」「问我」「出错」或「慢」，可以看看别的情形。',
      'Done:\n\n- `open` is used in **src/main.js** only\n- all 4 tests pass\n\nTell me what to change and I will do it.\n\nSay "permission", "ask me", "fail" or "slow" to see something else.',
    ),
  )
}

async function askLeave(turn: ClaudeTurn) {
  const command = 'git push origin main'
  // Nothing lets this question run out. It ends with an answer or with a stop; the `timeout` is
  // merely part of the tool's input.
  const { allow } = await turn.ask({
    tool_name: 'Bash',
    display_name: turn.text('运行命令', 'Run a command'),
    description: turn.text('把本地的提交推到远端', 'Push the local commits'),
    input: { command, timeout: 60_000 },
  })
  if (!allow) return turn.say(turn.text('好，那就先不推。', "All right, I won't push."))
  await turn.use('Bash', { command })
  await turn.say(turn.text('推上去了，一共 3 个提交。', 'Pushed: 3 commits.'))
}

async function askQuestions(turn: ClaudeTurn) {
  // The choices come back in `denyMessage`, and `allow` isn't looked at. An answer without a
  // message counts as none given.
  const { denyMessage = '' } = await turn.ask({
    tool_name: 'AskUserQuestion',
    input: {
      questions: [
        {
          header: turn.text('存储', 'Storage'),
          question: turn.text('笔记存在哪里？', 'Where do the notes go?'),
          multiSelect: false,
          options: [
            {
              label: 'SQLite',
              description: turn.text('一个文件，查询快', 'One file, quick to search'),
            },
            { label: turn.text('纯文本', 'Plain files') },
          ],
        },
        {
          question: turn.text('还要哪些格式？', 'Which formats besides?'),
          multiSelect: true,
          options: [{ label: 'Markdown' }, { label: 'HTML' }, { label: 'PDF' }],
        },
      ],
    },
  })
  // "Your questions have been answered: SQLite. You can now continue with these answers in mind."
  // is cut down to "SQLite" by `chosen`.
  const isAnswered = denyMessage.startsWith('Your questions have been answered: ')
  await turn.say(
    isAnswered
      ? turn.text(`记下了。${chosen(denyMessage)}`, `Noted. ${chosen(denyMessage)}`)
      : turn.text('没关系，我按默认的来。', 'Never mind, I will go with the defaults.'),
  )
}

/** The part of an answer that tells what was chosen. */
const chosen = (message: string) =>
  message
    .replace('Your questions have been answered: ', '')
    .replace(/\. You can now continue with these answers in mind\.$/, '')

async function fail(turn: ClaudeTurn) {
  await turn.use('Bash', { command: 'npm run build' })
  // Thrown after a tool step, so the transcript shows the step and then a `run-error` entry with
  // this text.
  throw new Refusal(turn.text('额度已用完，请稍后再试', 'The usage limit is reached, try again later'))
}

async function takeLong(turn: ClaudeTurn) {
  await turn.say(turn.text('这个要跑一会儿。', 'This takes a while.'))
  // Five steps of 8 seconds leave about 40 seconds in which the turn can be stopped.
  for (const part of ['lint', 'types', 'unit', 'browser', 'journeys'])
    await turn.use('Bash', { command: `npm run test:${part}` }, 8000)
  await turn.say(turn.text('全部通过。', 'All of them pass.'))
}
