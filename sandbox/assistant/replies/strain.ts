/*
 * Puts a reply under strain in four ways: great length, a huge tool output, long waiting and an
 * error halfway. The essays are joined from the shared sample texts once, when the module loads;
 * the turn picks the language at play time. Each step is awaited, which keeps the parts of a reply
 * in order.
 */
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'
import * as texts from './texts.ts'

const essayZh = `# 怎样把一个小工具做得让人愿意每天用

先说结论：**快、稳、少打扰**。其余的都可以慢慢加。

## 一、快

人对等待的感觉不是线性的。100 毫秒以内，像是自己动手；超过一秒，思路就断了。所以第一件事不是加功能，而是量一量现在有多慢。

${texts.codeZh}

## 二、稳

断网、没电、切到别的应用，这些不是意外，是每天都会发生的事。写下的字不能丢，发出去的消息不能重复。下面是几种保存方式的取舍：

${texts.tableZh}

## 三、少打扰

通知只在需要人做决定时出现。能自己判断的，就不要问；问过一次的，就记住答案。

${texts.formattedZh}

## 四、算清楚代价

每多一个功能，就多一份维护。用一个简单的式子就能估出来：

${texts.formulaZh}

## 最后

把这四点写在墙上，每次想加东西之前看一眼。做得少，做得好，人就会留下来。`

const essayEn = `# How a small tool becomes one that people open every day

The short answer: **fast, steady and quiet**. Everything else can come later.

## 1. Fast

Waiting doesn't feel linear. Below 100 milliseconds it is like doing it yourself; above a second the thought is gone. So the first job is not a new feature but a measurement.

${texts.codeEn}

## 2. Steady

A lost connection, an empty battery, a switch to another app: these aren't accidents, they happen every day. No written word may be lost and no message sent twice. Some ways to keep data:

${texts.tableEn}

## 3. Quiet

Notify people only when they have to decide. What the tool can judge it shouldn't ask, and what it asked once it should remember.

${texts.formattedEn}

## 4. Count the cost

Each feature has to be looked after. A simple formula gives an idea:

${texts.formulaEn}

## In the end

Put these four on the wall and look at them before you add something. Do less, do it well, and people will stay.`

/**
 * Speaks before it throws, so the turn already has some text when the error leaves this function.
 * Nothing here catches it.
 */
async function fail(turn: Turn) {
  await turn.say(turn.text('我先查一下最新的数据，', 'Let me look up the latest numbers,'))
  throw new Error(
    turn.text(
      '上游模型暂时没有响应（503），请稍后再试',
      "The model's provider doesn't answer right now (503). Try again in a moment",
    ),
  )
}

/**
 * The waits add up to the half minute named at the end: 9 s of hesitation and 20 s for the
 * command. Whoever changes one has to adapt the words and the sleep too.
 */
async function beSlow(turn: Turn) {
  await turn.hesitate(9000)
  await turn.say(turn.text('让你久等了。还有一个慢的步骤：', 'Thank you for waiting. One more slow step:'))
  await turn.use({
    name: 'bash',
    input: { command: 'sleep 20 && echo ready' },
    takesMs: 20_000,
    result: 'ready',
  })
  await turn.say(turn.text('好了，一共花了大约半分钟。', 'There. That took about half a minute.'))
}

/** An output too long to be shown whole. */
async function printMuch(turn: Turn) {
  // Plain arithmetic, so each run gives the same log. For i = 25 the line is 0026, with note 925 %
  // 900 = 25 and 5 + 25 = 30 ms.
  const lines = Array.from(
    { length: 500 },
    (_, i) => `${String(i + 1).padStart(4, '0')}  GET /notes/${(i * 37) % 900}  200  ${5 + (i % 40)} ms`,
  )
  // 500 lines of at most 32 characters with 499 line breaks stay below 16,500, so the dots fill up
  // to exactly the 25,000 that the reply mentions.
  await turn.use({
    name: 'bash',
    input: { command: 'cat access.log' },
    result: lines.join('\n').padEnd(25_000, '.'),
  })
  await turn.say(
    turn.text(
      '日志一共 25,000 个字符，中间省略了一段。',
      'The log has 25,000 characters; its middle is left out.',
    ),
  )
}

export const strainDemos: Demo[] = [
  {
    words: /长文|\blong\b|essay/i,
    zh: ['长文', '写上一分钟'],
    en: ['long', 'a minute of writing'],
    play: (turn) => turn.say(turn.text(essayZh, essayEn)),
  },
  {
    words: /日志|\blogs?\b/i,
    zh: ['日志', '很长的输出'],
    en: ['log', 'a very long output'],
    play: printMuch,
  },
  { words: /慢|\bslow/i, zh: ['慢', '半分钟才做完'], en: ['slow', 'half a minute of waiting'], play: beSlow },
  {
    words: /出错|报错|错误|\berror|\bfail/i,
    zh: ['出错', '中途断掉的回答'],
    en: ['error', 'an answer that breaks off'],
    play: fail,
  },
]
