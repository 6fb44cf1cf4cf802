/*
 * Joins the demos of all topics into one list, which serves two purposes: incoming messages are
 * matched against it, and the greeting prints it. A demo added to one of the topic lists therefore
 * shows up in both without further work.
 */
import { browserDemos } from './browser.ts'
import { colleagueDemos } from './colleagues.ts'
import type { Demo } from './demo.ts'
import { documentDemos } from './documents.ts'
import { mediaDemos } from './media.ts'
import { miniAppDemos } from './miniApps.ts'
import { phoneDemos } from './phone.ts'
import { phoneActionDemos } from './phoneActions.ts'
import { strainDemos } from './strain.ts'
import { textDemos } from './texts.ts'
import { workDemos } from './work.ts'

/**
 * The order counts, since a message goes to the first demo whose pattern fits. A broad pattern
 * placed early would take messages from a narrower one behind it.
 */
export const demos: readonly Demo[] = [
  ...textDemos,
  ...documentDemos,
  ...workDemos,
  ...browserDemos,
  ...colleagueDemos,
  ...phoneActionDemos,
  ...phoneDemos,
  ...mediaDemos,
  ...miniAppDemos,
  ...strainDemos,
]

/** Says who answers here, and every word that brings something to look at. */
export function greeting(isChinese: boolean) {
  // Each line takes the word and its description from the same language pair, so a user is told
  // words in the language of the greeting.
  const list = demos.map(({ zh, en }) => {
    const [word, brings] = isChinese ? zh : en
    return `- **${word}**${isChinese ? '：' : ': '}${brings}`
  })
  return isChinese
    ? `你好，手机已经连上这台电脑了。\n\n我是沙盒里的模拟助理。说一个词，就能看到对应的样子：\n\n${list.join('\n')}\n\n我做事的时候你也可以接着发消息，我会在同一轮里看到。`
    : `Hello! Your phone is connected to this computer.\n\nI am the sandbox's simulated assistant. Say one of these words to see what it brings:\n\n${list.join('\n')}\n\nYou can go on writing while I work; I read it in the same turn.`
}
