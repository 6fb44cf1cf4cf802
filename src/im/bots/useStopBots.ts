import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { BotRuntime } from '../data/live/BotRuntimes.ts'
import { useIm } from '../Im.ts'
import { controlBot } from './botControl.ts'

/** Ends what bots do for a conversation: one stop at a time. */
export function useStopBots(conv: string) {
  const tr = useTr()
  const { messaging } = useIm()
  const [stopping, setStopping] = useState<'one' | 'all'>()
  const isBusy = useRef(false)

  const once = async (what: 'one' | 'all', runtimes: readonly BotRuntime[], done: string) => {
    if (isBusy.current) return
    isBusy.current = true
    setStopping(what)
    // In its private chat a bot shows what it does for others, too.
    const ask = ({ activeConv, botId }: BotRuntime) =>
      controlBot(messaging.signIn, botId, { op: 'stop', conv: activeConv || conv })
    const replies = (await Promise.all(runtimes.map(ask))).filter((reply) => reply !== undefined)
    const stopped = replies.filter(({ ok }) => ok).length
    const [first] = replies
    // Without a reply somebody else is signed in.
    if (first && stopped === replies.length) showToast(tr(done))
    else if (first) showToast(stopped ? tr('部分停止失败，请重试') : first.error || tr('停止失败'))
    await messaging.botRuntimes.refreshBotRuntimes()
    isBusy.current = false
    setStopping(undefined)
  }
  return {
    isStopping: stopping !== undefined,
    isStoppingAll: stopping === 'all',
    stop: (runtime: BotRuntime) => once('one', [runtime], '已发送停止指令'),
    stopAll: (runtimes: readonly BotRuntime[]) => once('all', runtimes, '已发送全部停止指令'),
  }
}
