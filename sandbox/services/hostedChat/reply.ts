/*
 * Writes the replies of the sandbox's chat, choosing a canned course by words in the question:
 * draw, remember, look at pictures, talk slowly or a general answer. The question enters the chat
 * through ask, beginReply makes a Run for it, and write speaks through that run in the background.
 * When the run ends or is stopped, the reply is charged and askNext hands the first waiting
 * question to ask again. The functions here share the chat and the account and change both in
 * place.
 */
import type { Account } from '../../core/account.ts'
import { type Color, png } from '../../core/png.ts'
import type { World } from '../../core/world.ts'
import { Run, Stopped } from './Run.ts'
import {
  type Chat,
  hostedChatOf,
  isRunning,
  messageOf,
  newId,
  type Part,
  type Picture,
  type Question,
} from './state.ts'

const firstWordMs = 500
const drawingMs = 2500
const ponderingMs = 4000
const creditsPerReply = 2
const creditsPerPicture = 40
const longestTitle = 24

const partsOf = ({ images, text }: Question): Part[] => [
  ...(text ? [{ type: 'text', text } as const] : []),
  ...images,
]

/** Adds the question to the chat and begins to reply to it. */
export function ask(world: World, account: Account, chat: Chat, question: Question) {
  const now = world.clock.now()
  chat.messages.push(messageOf('user', partsOf(question), now))
  // Only a chat without a title gets one. A question of pictures alone has no words to cut from,
  // so it takes the fixed word.
  chat.title ??= question.text.slice(0, longestTitle) || '图片'
  chat.updatedAt = now
  beginReply(world, account, chat, question)
}

/**
 * Returns at once while the reply is written. Callers make sure that no reply is running, because
 * the chat's run is replaced here.
 */
export function beginReply(world: World, account: Account, chat: Chat, question: Question) {
  const run = new Run(world, chat)
  chat.run = run
  void write(run, account, question)
    .catch((error: unknown) => {
      // A stop arrives as an error thrown by run.wait. What was said up to then is kept as a
      // message, and the chain goes on to the usual end.
      if (!(error instanceof Stopped)) throw error
      run.settle()
    })
    .then(() => {
      chat.updatedAt = world.clock.now()
      // The run must be over before askNext, which takes nothing from the queue while the chat is
      // running. A stopped reply costs its 2 credits too.
      run.end()
      account.credits -= creditsPerReply
      askNext(world, account, chat)
    })
}

/** Goes on with the message that has waited longest. */
function askNext(world: World, account: Account, chat: Chat) {
  const isThere = hostedChatOf(account).chats.has(chat.id)
  const next = isThere && !isRunning(chat) && chat.queue.shift()
  if (next) ask(world, account, chat, next)
}

async function write(run: Run, account: Account, { images, text }: Question) {
  // A question without words is answered in Chinese; otherwise one Han character is enough to
  // decide.
  const isChinese = /\p{Script=Han}/u.test(text) || !text
  const say = (zh: string, en: string) => run.say(isChinese ? zh : en)
  await run.wait(firstWordMs)
  await run.think(isChinese ? '先看看对方要什么，再简短地回答。' : 'See what is wanted, then answer briefly.')
  if (/画|draw/i.test(text)) {
    await say('好，这就画。', 'Sure, drawing it now.')
    // Turns the words so far into a message now, so that they stand before the picture in the chat
    // and not after it.
    run.settle()
    const picture = await run.use('generate_image', async () => {
      // A stop during the drawing is noticed when this wait is over. It then throws, so no picture
      // is added and its 40 credits aren't taken.
      await run.wait(drawingMs)
      return landscape()
    })
    account.credits -= creditsPerPicture
    const result: Part = { type: 'tool_result', toolUseId: newId('tool'), images: [picture] }
    run.add(messageOf('tool', [result], run.world.clock.now()))
    await say('画好了：黄昏的湖，远处是山。', 'Here it is: a lake at dusk with hills behind it.')
  } else if (/记住|remember/i.test(text)) {
    // Drops everything up to the trigger word and the punctuation behind it: "请记住，我喝咖啡不加糖" leaves
    // "我喝咖啡不加糖".
    const content = text.replace(/^.*?(记住|remember( that)?)[，,：:\s]*/i, '')
    const createdAt = run.world.clock.now()
    await run.use('save_memory', () => run.wait(firstWordMs))
    // Newest first. It comes after the tool's wait, so a stop in between saves nothing.
    hostedChatOf(account).memories.unshift({ id: newId('memory'), content, createdAt })
    await say(`记住了：${content}。`, `I'll remember: ${content}.`)
  } else if (images.length > 0) {
    await say(
      `收到 ${images.length} 张图片。我在沙盒里看不清细节，但它们都到了。`,
      `I got ${images.length} picture(s). I can't make out details here, but all of them arrived.`,
    )
  } else if (/慢慢|slow/i.test(text)) {
    for (const [zh, en] of slowly) {
      await say(`${zh}\n\n`, `${en}\n\n`)
      await run.wait(ponderingMs)
    }
  } else {
    await say(
      `你说的是「${text.slice(0, 40)}」。\n\n我可以陪你聊，也能**看图**、**画图**和记住你的偏好。试试：\n\n- 画一张湖边的黄昏\n- 记住，我喝咖啡不加糖`,
      `You said “${text.slice(0, 40)}”.\n\nI can chat, **look at pictures**, **draw** and remember what you like. Try:\n\n- Draw a lake at dusk\n- Remember that I take my coffee black`,
    )
  }
  run.settle()
}

const slowly = [
  [
    '好，慢慢讲。湖是怎么来的？多半是冰川走过以后留下的。',
    'Right, slowly. Where do lakes come from? Most of these were left behind by a glacier.',
  ],
  [
    '冰很重，走得很慢，一年只有几米。它把谷底磨深，又把碎石推到前面，堆成一道堤。',
    'Ice is heavy and slow, a few metres a year. It deepens the valley and pushes the rubble ahead into a wall.',
  ],
  [
    '后来天气暖了，冰退回山里，水留在堤后面，就成了湖。',
    'When it grew warmer the ice went back up the mountain. The water stayed behind the wall, and there was the lake.',
  ],
  [
    '湖水的颜色来自石粉。石头磨得极细，浮在水里，只把蓝绿色的光还给我们。',
    'Its colour is rock flour, ground so fine that it floats and gives us back only the blue-green light.',
  ],
] as const

const mix = (from: Color, to: Color, share: number): Color => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
  from[2] + (to[2] - from[2]) * share,
]

function landscape(): Picture {
  const [high, low, hill, water]: Color[] = [
    [66, 78, 130],
    [246, 178, 120],
    [58, 62, 84],
    [92, 96, 130],
  ]
  const ridge = (x: number) => 0.5 - 0.09 * Math.sin(x * 9) - 0.05 * Math.sin(x * 23 + 1)
  const picture = png(480, 320, (x, y) => {
    // Water is tested first and covers any hill below 0.62. The glow is strongest at x = 0.6 and
    // fades out about 0.23 to either side; at x = 0.6 and y = 0.7 its share is 0.7 × 0.6 = 0.42.
    if (y > 0.62) return mix(water!, low!, Math.max(0, 0.7 - Math.abs(x - 0.6) * 3) * (1.3 - y))
    return y > ridge(x) ? hill! : mix(high!, low!, Math.min(1, y / 0.5))
  })
  return { type: 'image', mediaType: 'image/png', dataBase64: picture.toString('base64') }
}
