import { countCodePoints, firstCodePoints } from '../text/codePoints.ts'
import type { Translate } from '../text/translate.ts'
import type { BackgroundTask } from './backgroundTask.ts'
import { redactedErrorText, taskErrorPlaceholder } from './errorCleaning.ts'
import { isTruncationNote, translateTaskErrorLines, truncationNote } from './errorLines.ts'

const notSaved = '完整记录未保存'
const gone = '完整记录已不在'

const untranslated: Translate = (text) => text

/** Cuts a text so that it fits the limit together with a note of its full length. */
export function truncateWithCount(text: string, limit = 512): string {
  const length = countCodePoints(text)
  if (length <= limit) return text
  const note = `\n${truncationNote(length)}`
  return firstCodePoints(text, limit - countCodePoints(note)) + note
}

/** Why a task failed, as people may read it. */
export function taskErrorMessage({ userError, error }: Pick<BackgroundTask, 'userError' | 'error'>) {
  return { message: redactedErrorText(userError && userError !== taskErrorPlaceholder ? userError : error) }
}

/** The line that stands for the whole error; to be translated. */
export function taskErrorSummary({ hostExit, errorKind, kind }: BackgroundTask): string {
  if (hostExit || errorKind === 'host_exit') return '执行任务的应用已退出'
  if (errorKind === 'script_timeout') return '团队脚本执行超时'
  if (errorKind === 'script') return '团队脚本执行失败'
  return kind === 'command' ? '命令未正常完成，展开查看原因' : '任务未正常完成，展开查看原因'
}

const says = (text: string, phrase: string) =>
  text.split('\n').some((line) => line === phrase || line.startsWith(`${phrase}：`))

/** The whole error with what is known about its record. */
export function taskErrorText(task: BackgroundTask, translate = untranslated): string {
  const { scriptFailedCount, storageError } = task
  const { message } = taskErrorMessage(task)
  const storage = storageError ? truncateWithCount(redactedErrorText(storageError), 160) : ''
  const body = scriptFailedCount
    ? translate('团队脚本有 {count} 个成员失败。').replace('{count}', String(scriptFailedCount))
    : translateTaskErrorLines(message, translate)
  return (
    (storage && `${translate('错误记录保存失败：')}${storage}\n`) +
    body +
    closingNote(task, message, translate)
  )
}

function closingNote(task: BackgroundTask, message: string, translate: Translate): string {
  if (task.errorFullUnavailable) return says(message, notSaved) ? '' : `\n${translate(notSaved)}`
  if (!task.userErrorTruncated || message.split('\n').some(isTruncationNote)) return ''
  const note = translate('错误详情已截断，共 {count} 字；请打开任务完整记录')
  return `\n${note.replace('{count}', String(task.userErrorChars ?? '?'))}`
}

/** A page of the full record of an error. */
export interface TaskErrorPage {
  text: string
  offset: number
  nextOffset?: number | null
  totalChars: number
  availability: string
}

/** Adds a page to what was read before; the lines of the computer are still to be translated. */
export function appendTaskErrorPage(
  previous: string | undefined,
  task: BackgroundTask,
  page: Pick<TaskErrorPage, 'text' | 'availability'>,
  translate = untranslated,
): string {
  if (page.availability === 'available') return (previous ?? '') + page.text
  if (page.text.startsWith(taskErrorMessage(task).message)) return page.text
  const base = previous ?? taskErrorText(task, translate)
  const lines = base.split('\n')
  const isKnown =
    (page.text === notSaved || page.text === gone) &&
    (lines.includes(page.text) || lines.includes(translate(page.text)))
  return isKnown ? base : `${base}\n${page.text}`
}
