import { filesOf } from '../../computer/files.ts'
import { picture } from '../../computer/picture.ts'
import type { TodoItem } from '../messages.ts'
import { programsOf } from '../programs.ts'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'
import { lanternWidget } from './widget.ts'

/**
 * Relative to the home folder. One demo reads this file and another edits it, so both have to mean
 * the same place.
 */
const notesFile = 'projects/notes-app/src/notes.js'

/** A longer run of the tests, as it comes in line by line. */
const testLines = [
  '> notes-app@1.4.0 test\n> node --test\n\n',
  '✔ opens a note by its name (3.1ms)\n',
  '✔ finds nothing for an unknown name (0.4ms)\n',
  '✔ keeps the order of notes (0.9ms)\n',
  '✔ saves a note twice without a copy (1.7ms)\n',
  'ℹ tests 4\nℹ pass 4\nℹ fail 0\n',
]

/**
 * The thought takes the minimum away first: 17 - 9 = 8, split in 3 + 2 + 0 ways, times 6 orders
 * makes 30. The answer repeats these figures, so a new riddle means changing both texts in both
 * languages.
 */
async function think(turn: Turn) {
  await turn.think(
    turn.text(
      '三个人分 17 颗糖，每人至少 3 颗，而且数量都不同。\n\n先各给 3 颗，剩 8 颗要分给三个人，各自多出的数量也必须互不相同：a < b < c，a + b + c = 8。\n\na = 0：b + c = 8，有 (1,7) (2,6) (3,5)，三种。\na = 1：b + c = 7，b ≥ 2，有 (2,5) (3,4)，两种。\na = 2：b + c = 6，b ≥ 3，那 c = 3，不行。\n\n所以不计顺序是 5 种。三个人不一样，每种有 6 种给法，一共 30 种。再验一个：0,1,7 对应 3,4,10，和是 17，没错。',
      'Three people share 17 sweets, each gets at least 3, and no two get the same number.\n\nGive everybody 3 first. The 8 that are left are split into a < b < c with a + b + c = 8.\n\na = 0: b + c = 8, so (1,7) (2,6) (3,5): three ways.\na = 1: b + c = 7 with b ≥ 2, so (2,5) (3,4): two ways.\na = 2: b + c = 6 with b ≥ 3 leaves c = 3, which is not larger.\n\nThat makes 5 without an order. The people differ, so each counts 6 times: 30 in all. A check: 0,1,7 means 3,4,10, which adds up to 17.',
    ),
  )
  await turn.say(
    turn.text(
      '一共 **30 种**分法。\n\n先每人给 3 颗，剩下 8 颗拆成三个不同的数，有 5 种拆法；三个人各不相同，再乘 6。',
      'There are **30 ways**.\n\nGive everybody 3 sweets first. The other 8 split into three different numbers in 5 ways, and each of them can be handed out in 6 orders.',
    ),
  )
}

async function useTools(turn: Turn) {
  const files = filesOf(turn.assistant.computer)
  const path = files.inHome(notesFile)
  await turn.say(
    turn.text('我先看看这个项目现在是什么样子。', "Let me look at the project's present state first."),
  )
  // Two tools in one call. A missing notes file gives an empty text instead of a failed read; the
  // grep result is fixed and doesn't follow the files.
  await turn.use(
    { name: 'read_file', input: { path }, result: files.has(path) ? files.read(path).toString() : '' },
    {
      name: 'grep',
      input: { pattern: 'open\\(', path: files.inHome('projects/notes-app') },
      result:
        "src/main.js:3:console.log(await open('today'))\nsrc/notes.js:1:export async function open(name) {",
    },
  )
  await turn.think(
    turn.text(
      '只有一处调用，改起来很安全。跑一遍测试确认。',
      'Only one caller, so a change is safe. The tests will tell.',
    ),
  )
  // The same lines serve the edit demo. Both reports count 4 tests, and the times add up to 3.1 +
  // 0.4 + 0.9 + 1.7 = 6.1 ms, which the "under 10 ms" below relies on.
  await turn.use({
    name: 'bash',
    input: { command: 'npm test' },
    prints: testLines,
    takesMs: 4500,
  })
  await turn.say(
    turn.text(
      '看完了：\n\n- `open` 只在 `src/main.js` 里用到一次\n- 4 个测试都通过，一共不到 10 毫秒\n\n想让我动手改，就说「改文件」。',
      'Done:\n\n- `open` is used once, in `src/main.js`\n- all 4 tests pass, in under 10 ms\n\nSay "edit" if you want me to change something.',
    ),
  )
}

/** How notes are compared; each edit goes on to the next. */
const comparisons = [
  { code: 'note.name == name', zh: '', en: '' },
  { code: 'note.name === name', zh: '名称现在必须完全相等', en: 'Names now have to be exactly equal' },
  {
    code: 'note.name.toLowerCase() === name.toLowerCase()',
    zh: '查找时不再区分大小写',
    en: 'A search no longer minds upper and lower case',
  },
]

/**
 * Moves the comparison one form further each time. The file itself remembers how far the edits
 * have come: == becomes ===, that becomes the lower-case form, and from there it returns to ===.
 */
async function edit(turn: Turn) {
  const files = filesOf(turn.assistant.computer)
  const path = files.inHome(notesFile)
  // Without the file the text starts as one line with the first form, so the callback below
  // creates the file with === in it.
  const oldText = files.has(path)
    ? files.read(path).toString()
    : `notes.find((note) => ${comparisons[0]!.code})\n`
  // No form contains another: in "note.name === name" a third = follows the ==, not a space. A
  // file with one comparison therefore matches just its own entry.
  const present = comparisons.findLastIndex(({ code }) => oldText.includes(code))
  // After the last form, index 2, there is no entry 3, so entry 1 takes over.
  const next = comparisons[present + 1] ?? comparisons[1]!
  // A string pattern is taken literally, brackets included, and replaces the first occurrence
  // only. That fits the one added and one deleted line stated in the diff.
  const newText = oldText.replace(comparisons[Math.max(0, present)]!.code, next.code)
  await turn.say(
    turn.text(
      '改 `src/notes.js` 里的比较方式，然后跑测试。',
      'I will change the comparison in `src/notes.js` and run the tests.',
    ),
  )
  await turn.use({
    name: 'edit_file',
    input: { path, old_string: comparisons[Math.max(0, present)]!.code, new_string: next.code },
    // The file changes here, during the tool call, after the announcement. The diff carries both
    // whole texts, so showing it needs no second read.
    result: async () => {
      files.write(path, newText)
      return {
        content: `Edited ${path}`,
        details: { kind: 'diff', path, oldText, newText, additions: 1, deletions: 1 },
      }
    },
  })
  await turn.use({ name: 'bash', input: { command: 'npm test' }, prints: testLines, takesMs: 3000 })
  await turn.say(turn.text(`改好了：${next.zh}。4 个测试都通过。`, `Changed. ${next.en}. All 4 tests pass.`))
}

async function plan(turn: Turn) {
  const steps = turn.isChinese
    ? ['找出读得慢的接口', '给搜索结果加缓存', '跑一遍压测', '写下前后对比']
    : [
        'Find the slow endpoint',
        'Cache the search results',
        'Run the load test',
        'Write down before and after',
      ]
  // One number gives all states. With done = 2 the first two steps are completed, the third is in
  // progress and the fourth pending; with done = 4 no index equals it, so all are completed.
  const todosAt = (done: number): TodoItem[] =>
    steps.map((content, i) => ({
      id: String(i + 1),
      content,
      status: i < done ? 'completed' : i === done ? 'in_progress' : 'pending',
    }))
  const update = async (done: number) => {
    const todos = todosAt(done)
    // Set before the tool call, so whoever looks at the session meanwhile finds the list that the
    // call shows.
    turn.session.todos = todos
    await turn.use({
      name: 'todo_write',
      input: { todos },
      takesMs: 120,
      result: { content: `${done}/${steps.length}`, details: { kind: 'todos', todos } },
    })
  }
  await turn.say(
    turn.text('这件事分四步走，做完一步勾一步。', 'This takes four steps; I tick them off as I go.'),
  )
  await update(0)
  // Commands and steps are paired by position. The update comes after the command, so a step is
  // ticked once its command is through. A fifth step needs a fifth command, or the list would end
  // with one in progress.
  for (const [i, command] of [
    'npm run profile',
    'git diff --stat',
    'npm run load',
    'cat report.md',
  ].entries()) {
    await turn.use({ name: 'bash', input: { command }, takesMs: 2200, result: 'ok' })
    await update(i + 1)
  }
  await turn.say(
    turn.text(
      '四步都做完了。搜索从 **480 ms** 降到 **35 ms**，内存多用了 6 MB。',
      'All four steps are done. A search takes **35 ms** instead of **480 ms**, for 6 MB more memory.',
    ),
  )
}

async function permission(turn: Turn) {
  const { computer } = turn.assistant
  const folder = filesOf(computer).inHome('projects/website/dist')
  const command = `rm -rf ${folder}`
  await turn.say(
    turn.text(
      '旧的构建结果占了 1.2 GB，我想把它删掉。',
      'The old build takes 1.2 GB. I would like to delete it.',
    ),
  )
  const [result] = await turn.use({
    name: 'bash',
    input: { command },
    takesMs: 200,
    // The user is asked within the tool call, which stays open until the answer is there. The
    // callback returns a text and runs no command itself.
    result: async () => {
      const allowed = await turn.mayUse('bash', {
        title: turn.text('删除文件夹', 'Delete a folder'),
        description: turn.text(
          '会永久删除这个文件夹里的 214 个文件。',
          'This removes the 214 files in it for good.',
        ),
        command,
        paths: [folder],
        risk: 'high',
      })
      return allowed
        ? 'removed 214 files'
        : { content: turn.text('用户拒绝了', 'The user said no'), isError: true }
    },
  })
  // Decides by the English prefix, so the success text has to stay untranslated while the refusal
  // may vary. A missing result counts as a refusal.
  const isRemoved = result?.startsWith('removed')
  await turn.say(
    isRemoved
      ? turn.text(
          '删掉了，腾出 **1.2 GB**。需要时 `npm run build` 会重新生成。',
          'Deleted; **1.2 GB** are free again. `npm run build` brings it back.',
        )
      : turn.text('好，那就留着，什么都没有动。', 'All right, it stays. Nothing was changed.'),
  )
}

const askedToChooseSeveral = /多选|several|multiple/i

/**
 * The user's own words decide here between picking several topics and picking one headline;
 * prompt, options and multiSelect all follow from that and have to agree.
 */
async function question(turn: Turn, text: string) {
  const several = askedToChooseSeveral.test(text)
  const prompt = several
    ? turn.text('周报里要写哪几件事？', 'What should go into the weekly report?')
    : turn.text('首页的标题用哪一个？', 'Which headline should the home page have?')
  const options = several
    ? [
        { value: 'login', label: turn.text('登录页改版', 'The new sign-in page') },
        { value: 'offline', label: turn.text('离线重连', 'Reconnecting after a break') },
        { value: 'tests', label: turn.text('补测试', 'More tests') },
      ]
    : [
        {
          value: 'calm',
          label: turn.text('把想法放下来', 'Put your thoughts down'),
          description: turn.text('安静、克制', 'calm'),
        },
        {
          value: 'fast',
          label: turn.text('记下来，只要一秒', 'Noted in a second'),
          description: turn.text('强调快', 'about speed'),
        },
        {
          value: 'search',
          label: turn.text('写过的，都找得到', 'Find all you ever wrote'),
          description: turn.text('强调搜索', 'about search'),
        },
      ]
  await turn.say(turn.text('有一处要你来定：', 'One thing is yours to decide:'))
  const [answer] = await turn.use({
    name: 'ask_user',
    input: { prompt },
    takesMs: 200,
    result: async () => {
      const {
        selected,
        freeText,
        images = [],
      } = await turn.ask({
        question: prompt,
        options,
        multiSelect: several,
        allowFreeText: true,
      })
      // Turns the chosen values back into the labels that were shown. A value that isn't among the
      // options is kept as it is.
      const labels = selected.map((value) => options.find((option) => option.value === value)?.label ?? value)
      const pictures = images.length
        ? [turn.text(`${images.length} 张图片`, `${images.length} pictures`)]
        : []
      // Choosing login and tests and adding two pictures gives "The new sign-in page, More tests,
      // 2 pictures". With nothing chosen, written or attached the line is empty, and an empty
      // answer leads to the words for skipping below.
      return [...labels, ...(freeText ? [freeText] : []), ...pictures].join(turn.text('、', ', '))
    },
  })
  await turn.say(
    answer
      ? turn.text(
          `好，就用「${answer}」。我已经记进项目说明里了。`,
          `Good, “${answer}” it is. I noted it in the project's description.`,
        )
      : turn.text('你跳过了，那我先保持原样。', 'You skipped it, so I leave everything as it is.'),
  )
}

async function background(turn: Turn) {
  const { tasks } = turn.assistant
  await turn.say(
    turn.text(
      '这件事要一会儿，我让三个子智能体在后台做，你可以接着聊。',
      'This takes a while. Three agents do it in the background, and we can go on talking.',
    ),
  )
  await turn.use({
    name: 'spawn_team',
    input: {
      tasks: [
        { label: 'reader', agent_type: 'explore' },
        { label: 'writer', agent_type: 'general' },
        { label: 'checker', agent_type: 'verify' },
      ],
    },
    result: async () => {
      // Not awaited: the id goes straight into the result, and the turn says its last words
      // without the team's outcome. That is why the report is handed over in advance. Labels and
      // agent types repeat the tool's input above and should change with it.
      const id = tasks.startTeam(turn.session, {
        label: turn.text('整理 notes-app 的文档', 'Tidy up the docs of notes-app'),
        phase: turn.text('阅读和改写', 'Reading and rewriting'),
        members: [
          {
            label: 'reader',
            agentType: 'explore',
            steps: ['README.md', 'src/main.js', 'src/notes.js', 'package.json'],
          },
          {
            label: 'writer',
            agentType: 'general',
            steps: ['outline', 'install', 'usage', 'search', 'storage', 'faq', 'links'],
          },
          {
            label: 'checker',
            agentType: 'verify',
            steps: ['spelling', 'links: 12 ok', 'code samples', 'headings', 'done'],
          },
        ],
        report: turn.text(
          '改写了 6 个章节，修好 2 个失效链接。',
          'Rewrote 6 chapters and mended 2 dead links.',
        ),
      })
      return { content: `Started ${id}`, details: { kind: 'background-task', taskId: id } }
    },
  })
  await turn.say(
    turn.text(
      '已经开始了。做完我会在这里告诉你，进度在「任务」里看。',
      'They are at work. I will tell you here when they are done; “Task” shows how far they are.',
    ),
  )
}

async function monitor(turn: Turn) {
  const why = turn.text('新笔记', 'New notes')
  const source = 'tail -f notes.log'
  await turn.use({
    name: 'monitor',
    input: { why, source },
    result: async () => {
      // The watcher gets the session's id and world, not the session object.
      const { id: sessionId, world } = turn.session
      return `Watching ${programsOf(turn.assistant.computer).watch({ sessionId, world }, why, source)}`
    },
  })
  await turn.say(
    turn.text(
      '我盯着日志，有新笔记就告诉你。',
      'I keep an eye on the log and tell you when a note comes in.',
    ),
  )
}

async function showPicture(turn: Turn) {
  const files = filesOf(turn.assistant.computer)
  const source = files.inHome('Pictures/hills.png')
  // The bytes come from the picture helper, not from the file at the path; the path goes into the
  // result and the MEDIA line. Base64 lets the image travel as text.
  const dataBase64 = picture(480, 320).toString('base64')
  await turn.use({
    name: 'show_image',
    input: { path: source, caption: turn.text('傍晚的山', 'Hills in the evening') },
    result: { content: source, images: [{ type: 'image', mediaType: 'image/png', dataBase64, source }] },
  })
  await turn.say(
    turn.text(
      `这是电脑上「图片」文件夹里的一张。原图在这里：\n\nMEDIA:${source}`,
      `This one lies in the Pictures folder of your computer. The original:\n\nMEDIA:${source}`,
    ),
  )
}

/**
 * The page travels as html in the details, unlike the bars of the page demo, which are part of the
 * reply's text. The slider starts at 40, and 40 / 100 is the .4 the lamp is first drawn with.
 */
async function showWidget(turn: Turn) {
  const title = turn.text('小灯', 'A lamp')
  await turn.use({
    name: 'show_widget',
    input: { title },
    takesMs: 1500,
    result: {
      content: title,
      details: { kind: 'widget', title, html: lanternWidget(turn.text('亮度', 'Brightness')) },
    },
  })
  await turn.say(turn.text('拖一下滑块，灯会跟着变亮。', 'Move the slider and the lamp gets brighter.'))
}

export const workDemos: Demo[] = [
  {
    words: /思考|^think/i,
    zh: ['思考', '先想，再回答'],
    en: ['think', 'thoughts before the answer'],
    play: think,
  },
  {
    words: /改文件|修改|\bedit\b|\bdiff\b/i,
    zh: ['改文件', '一处真的修改'],
    en: ['edit', 'a real change to a file'],
    play: edit,
  },
  {
    words: /工具|\btools?\b/i,
    zh: ['工具', '读文件、搜索、跑测试'],
    en: ['tools', 'reading, searching, testing'],
    play: useTools,
  },
  {
    words: /计划|\bplan\b/i,
    zh: ['计划', '一步步打勾'],
    en: ['plan', 'steps that get ticked off'],
    play: plan,
  },
  {
    words: /权限|允许|permission/i,
    zh: ['权限', '先问你再动手'],
    en: ['permission', 'I ask before I act'],
    play: permission,
  },
  {
    words: /提问|多选|question|multiple/i,
    zh: ['提问', '给你几个选项（或「多选」）'],
    en: ['question', 'a choice for you (or “multiple”)'],
    play: question,
  },
  {
    words: /后台|background/i,
    zh: ['后台', '几个子智能体一起做'],
    en: ['background', 'agents that work on their own'],
    play: background,
  },
  {
    words: /盯着|监听|monitor|watch/i,
    zh: ['监听', '替你盯着日志'],
    en: ['watch', 'an eye on a log'],
    play: monitor,
  },
  {
    words: /图片|照片|picture|photo/i,
    zh: ['图片', '电脑上的一张图'],
    en: ['picture', 'an image of your computer'],
    play: showPicture,
  },
  {
    words: /卡片|widget/i,
    zh: ['卡片', '能动手的小页面'],
    en: ['widget', 'a small page to play with'],
    play: showWidget,
  },
]
