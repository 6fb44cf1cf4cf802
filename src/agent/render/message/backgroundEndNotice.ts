import type { Translate } from '#shared/text/translate.ts'

const summaryOpening = 'This session is being continued from an earlier conversation'

/** A few words for a turn that only tells the assistant of something in the background; nothing for other turns. */
export function backgroundEndNotice(text: string, tr: Translate): string | undefined {
  const turn = text.trimStart()
  const [line = ''] = turn.split('\n', 1)
  const ended = (what: string) => tr('后台执行已结束') + (what && ` · ${what}`)

  const count = /^\[(\d+) 个后台任务先后完成/.exec(turn)?.[1]
  if (count) return `${tr('后台执行已结束')}（${count}）`
  if (turn.startsWith('[自动代码审查]')) {
    return turn.includes('没能完成') ? tr('⚠️ 自动代码审查未完成') : tr('自动代码审查已结束')
  }
  const done = /^(?:\[后台任务完成\]|✅\s*后台任务完成)(.*)/.exec(line)?.[1]
  if (done !== undefined) return ended(done.trim())
  const failed = /^(?:\[后台任务失败\]|❌\s*后台任务失败)([^:：]*)/.exec(line)?.[1]
  if (failed !== undefined) return ended(failed.trim())
  if (turn.startsWith('[后台进程退出]')) return tr('⚠️ 后台进程退出')
  return turn.startsWith(summaryOpening) ? `♻️ ${tr('已压缩较早的上下文')}` : undefined
}
