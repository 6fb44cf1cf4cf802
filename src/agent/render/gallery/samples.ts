/*
 * Holds the made-up conversation that the gallery draws: messages in `messages` and live runs in
 * `runs`. `say` wraps parts into a message with an id, a shared time and, for the assistant,
 * output timing. Longer texts, the code pair, the widget and the deliberation stand apart as
 * constants; the last three are used in more than one sample.
 */
import type { FusionRun, LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'

/**
 * Months count from zero, so 5 is June; the date is built in local time, so the clock reads 14:06
 * in whatever zone the page runs.
 */
const createdAt = new Date(2026, 5, 8, 14, 6).getTime()
/**
 * 480 tokens over 10,000 ms come to 48 tokens a second.
 */
const timing = { usage: { outputTokens: 480 }, outputTiming: { firstAt: 0, lastAt: 10_000 } }

let count = 0
/**
 * The id comes from a counter that rises with each call, so ids follow the order of the calls at
 * load and stay unique as keys. Spreading `false` adds nothing, so other roles get no timing.
 */
const say = (role: SessionMessage['role'], ...content: SessionMessagePart[]): SessionMessage => ({
  id: `sample-${++count}`,
  role,
  content,
  createdAt,
  ...(role === 'assistant' && timing),
})
const text = (words: string): SessionMessagePart => ({ type: 'text', text: words })

const table = `**城西店**周末要补 2 个人，另外两家够用。

| 门店 | 客流 | 营业额 | 人均接待 |
|---|---:|---:|---:|
| 城西店 | 4,812 | 96,240 | **61** |
| 湖滨店 | 3,207 | 71,860 | 38 |
| 北站店 | 2,954 | 58,112 | 35 |

### 为什么是城西店

- 周六 14 点到 17 点，排队超过 12 分钟
- 收银台只开了 2 个，结账占了一半等待时间

\`\`\`SQL
SELECT store, sum(visits) AS visits
FROM daily_traffic
WHERE day BETWEEN '06-02' AND '06-08'
GROUP BY store;  -- 三家店
\`\`\``

const oldCode = `export const total = (cart: Cart) => {
  let sum = 0
  for (const item of cart.items)
    sum += round(item.price * off)
  return sum
}`
/**
 * Two lines differ from `oldCode`, which the diff samples state as 2 additions and 2 deletions.
 * `replace` leaves the text as it is when the search string is absent, so an edit to `oldCode` has
 * to keep both phrases.
 */
const newCode = oldCode
  .replace('round(item.price * off)', 'item.price * off')
  .replace('return sum', 'return round(sum)')

/**
 * One text with many Markdown forms, among them nested and task lists, a quote, formulas, a
 * diagram and a table. Backslashes are doubled so that one of each pair reaches the formula.
 */
const everything = `## A plan for the weekend

Settle the big things first. **Route** and **weather** matter most; *lunch* can wait, ~~really~~. See [the park](https://example.org/park) or https://example.org/map，还有 \`USB-C\`。

1. Check the forecast; above 32 °C, start early
2. Charge the camera and the power bank
   - Spare battery in the side pocket
   - One cable is enough
3. Download the offline map

- [x] Water
- [ ] A light jacket (it is windy up there)

> Go a little slower and you will see a little more.

---

$$
M = P \\cdot \\frac{r(1+r)^n}{(1+r)^n - 1}
$$

With $P = 600000$ and $r = 0.0035$ that is $M \\approx 3699.42$.

\`\`\`mermaid
flowchart LR
  A[手机] -->|加密| B(中继)
  B --> C{电脑在线?}
  C -->|是| D[助理开始处理]
  C -->|否| E[草稿]
\`\`\`

| 方式 | 容量 | 读取 | 离线可用 | 适合 |
|---|---:|---:|:---:|---|
| 内存 | 几十 MB | < 1 ms | 否 | 当前页面的状态 |
| 索引数据库 | 数百 MB | 5–20 ms | 是 | 历史消息、图片，以及所有需要在断网时也能读到的东西 |`

/**
 * Used both inline in an assistant text and as the `html` of a tool result. A range input runs
 * from 0 to 100 by default, so dividing by 100 gives an opacity from 0 to 1.
 */
const lamp = `<style>main { display: grid; gap: 16px; justify-items: center; padding: 20px }
#lamp { width: 80px; height: 80px; border-radius: 50%; background: #ffcf70; opacity: .4 }</style>
<main><div id="lamp"></div><label>亮度 <input type="range" oninput="lamp.style.opacity = value / 100"></label></main>`

/**
 * With `maxRounds` 3, the turn in round 4 is the synthesis and round 5 is a consult. No turn has
 * round 5, so its question is drawn as pending below the turns.
 */
const fusion: FusionRun = {
  status: 'consensus',
  models: [
    { label: '标准模型', model: 'standard' },
    { label: '深思模型', model: 'deep' },
    { label: '快速模型', model: 'quick', role: 'advocate' },
  ],
  maxRounds: 3,
  round: 1,
  rounds: 1,
  turns: [
    { speaker: 0, round: 0, text: '先给结论，再列依据。`total` 要最后取整。' },
    { speaker: 1, round: 0, text: '先确认用户要的是哪一种结果。' },
    { speaker: 2, round: 1, text: '**两种可以合起来**：先答，再问一句。', verdict: 'revise' },
    { speaker: 0, round: 4, text: '先直接回答，最后确认一个关键前提。', verdict: 'agree' },
  ],
  consults: [{ round: 5, question: '优惠券能不能叠加？' }],
  consensus: '先直接回答，最后确认一个关键前提。',
  dissent: '要不要先问。',
}

export const messages: SessionMessage[] = [
  say('user', text('上周三家店的客流和营业额对一下，哪家周末要补人？')),
  say('assistant', { type: 'reasoning', text: '先看客流，再看人手。' }, text(table)),
  say('user', text('[引用] 你:周末要补 2 个人\n---\n那就下周六开始排')),
  say('assistant', text(everything)),
  say(
    'assistant',
    text('我先看看这个项目现在是什么样子。'),
    {
      type: 'tool_use',
      id: 'a',
      name: 'read_file',
      input: { path: '/home/me/projects/notes-app/src/notes.js' },
    },
    { type: 'tool_use', id: 'b', name: 'bash', input: { command: 'npm test' } },
  ),
  say(
    'tool',
    {
      type: 'tool_result',
      toolUseId: 'a',
      toolName: 'edit_file',
      content: 'ok',
      details: {
        kind: 'diff',
        path: 'src/cart/total.ts',
        oldText: oldCode,
        newText: newCode,
        additions: 2,
        deletions: 2,
      },
    },
    { type: 'tool_result', toolUseId: 'b', toolName: 'bash', content: '✔ 4 tests passed\nℹ duration 12 ms' },
    { type: 'tool_result', toolUseId: 'c', toolName: 'grep', content: 'src/a.ts:1', lean: { bytes: 20_480 } },
  ),
  say('assistant', {
    type: 'tool_use',
    id: 'd',
    name: 'todo_write',
    input: {
      todos: [
        { id: '1', content: '找出读得慢的接口', status: 'completed' },
        { id: '2', content: '给搜索结果加缓存', status: 'in_progress' },
        { id: '3', content: '写下前后对比', status: 'pending' },
      ],
    },
  }),
  say('assistant', text(`拖一下滑块：\n\n<show_widget>${lamp}</show_widget>\n\n灯会跟着变亮。`)),
  say('tool', {
    type: 'tool_result',
    toolUseId: 'w',
    toolName: 'show_widget',
    content: '小灯',
    details: { kind: 'widget', title: '小灯', html: lamp },
  }),
  { ...say('user', text('停')), runStop: { reason: 'user-stop' } },
  say('user', text('[后台任务完成] 整理文档')),
  {
    ...say('assistant', text('⚠️ 空')),
    continuationRetry: 'upstream-empty-response',
    noOutputReason: 'empty',
  },
]

/**
 * The first run is the same deliberation before its end: `status` and `consensus` are overridden,
 * while `turns` stays shared with the second. It has a turn in round 4, which is `maxRounds + 1`,
 * so the head reads 合成共识中. The `dissent` it still carries isn't drawn without a consensus.
 */
export const runs: LiveRun[] = [
  { blocks: [{ kind: 'fusion', fusion: { ...fusion, status: 'running', consensus: undefined } }] },
  { blocks: [{ kind: 'fusion', fusion }] },
  {
    blocks: [
      { kind: 'text', text: '找到了：折扣按件取整后再相加，误差会累积。改成最后统一取整。' },
      {
        kind: 'tool',
        tool: {
          id: 'e',
          name: 'edit_file',
          input: { path: 'src/cart/total.ts' },
          done: true,
          details: {
            kind: 'diff',
            path: 'src/cart/total.ts',
            oldText: oldCode,
            newText: newCode,
            additions: 2,
            deletions: 2,
          },
        },
      },
    ],
    phase: '准备重跑购物车测试',
  },
  {
    blocks: [
      {
        kind: 'tool',
        tool: { id: 'f', name: 'bash', input: { command: 'npm test' }, output: '> node --test\n✔ opens' },
      },
    ],
  },
  {
    blocks: [
      {
        kind: 'tool',
        tool: { id: 'g', name: 'spawn_team', input: { tasks: [{ label: 'reader' }, { label: 'writer' }] } },
      },
    ],
  },
  { blocks: [{ kind: 'reasoning', text: '只有一处调用' }] },
]
