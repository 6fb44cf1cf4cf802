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
  const [stopping, setStopping] = useState<string>()
  const isBusy = useRef(false)
  const ask = ({ botId }: BotRuntime) => controlBot(messaging.signIn, botId, { op: 'stop', conv })

  const once = async (what: string, run: () => Promise<string>) => {
    if (isBusy.current) return
    isBusy.current = true
    setStopping(what)
    showToast(await run())
    await messaging.botRuntimes.refreshBotRuntimes()
    isBusy.current = false
    setStopping(undefined)
  }
  return {
    isStoppingAll: stopping === 'all',
    isStopping: (botId: string) => stopping === 'all' || stopping === botId,
    stop: (runtime: BotRuntime) =>
      once(runtime.botId, async () => {
        const reply = await ask(runtime)
        return reply?.ok ? tr('已发送停止指令') : reply?.error || tr('停止失败')
      }),
    stopAll: (runtimes: readonly BotRuntime[]) =>
      once('all', async () => {
        const replies = await Promise.all(runtimes.map(ask))
        const done = replies.filter((reply) => reply?.ok).length
        if (done === replies.length) return tr('已发送全部停止指令')
        return done ? tr('部分停止失败，请重试') : replies[0]?.error || tr('停止失败')
      }),
  }
}
