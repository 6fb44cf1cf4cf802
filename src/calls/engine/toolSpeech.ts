import { callStepMaxChars } from '#shared/calls/taskPrompts.ts'
import { isRecord } from '#shared/records.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { cleanCallText, clipText } from './callText.ts'
import { speakableText } from './speakableText.ts'
import { pathSpeechLabel, shellCommandLabel, urlHostLabel } from './speechLabels.ts'

type Input = Record<string, unknown>

/** What a tool of the assistant does, in a few words that can be said aloud. */
export function toolSpeechText(name: string, input: unknown): string {
  return clipText(cleanCallText(phraseOf(name, isRecord(input) ? input : {})), callStepMaxChars)
}

function phraseOf(name: string, input: Input) {
  const phrase = Object.hasOwn(phrases, name) ? phrases[name]! : undefined
  if (phrase) return typeof phrase === 'string' ? phrase : phrase(input)
  if (name.startsWith('spawn_')) return '派子任务'
  const shown = name.startsWith('mcp__') ? name.slice(name.lastIndexOf('__') + 2) : name
  return `使用工具 ${short(shown, 30)}`
}

const short = (text: string, max: number) => clipText(cleanCallText(text), max)

function quoted(value: unknown, max = 30, allowNonHan = false) {
  const text = speakableText(value, max, allowNonHan)
  return text && `「${text}」`
}

const onPath =
  (verb: string) =>
  ({ path }: Input) =>
    typeof path === 'string' ? `${verb} ${short(pathSpeechLabel(path), 40)}` : verb

const phrases: Record<string, string | ((input: Input) => string)> = {
  bash: (input) => {
    const label = shellCommandLabel(input, 50)
    return `在电脑上执行命令${label && `(${label})`}`
  },
  run_task: ({ label }) => `在后台跑一条命令${quoted(label)}`,
  background_service: '管理后台服务',
  run_tests: '跑测试',
  web_search: ({ query }) => `联网搜索${quoted(query, 30, true)}`,
  web_fetch: ({ url }) => `打开网页${urlHostLabel(url)}`,
  read_file: onPath('读文件'),
  write_file: onPath('写文件'),
  edit_file: onPath('改文件'),
  multi_edit: onPath('改文件'),
  list_directory: onPath('看目录'),
  glob: ({ pattern }) => `按名字找文件${quoted(pattern)}`,
  grep: ({ pattern }) => `在文件里搜${quoted(pattern)}`,
  repo_map: '看代码结构',
  lsp: '看代码结构',
  phone_screen: '看手机屏幕',
  phone_notifications: '看手机通知',
  phone_settings: '调手机设置',
  phone_act: phoneAction,
  browser: '操作浏览器',
  computer: '操作电脑界面',
  screenshot: '截电脑屏幕看',
  view_image: '看图片',
  show_image: '看图片',
  memory_write: '记到长期记忆',
  memory_read: '翻长期记忆',
  memory_search: '翻长期记忆',
  memory_list: '翻长期记忆',
  memory_delete: '删一条记忆',
  search_history: '翻聊天记录',
  read_history: '翻聊天记录',
  todo_write: '更新待办清单',
  ask_user: '向用户提了一个问题,在等回答',
  outbound_call: phoneCalls,
  outbound_call_say: '通话中插一句',
  outbound_call_answer: '回答电话里的问题',
  outbound_call_cancel: '取消电话',
}

function phoneAction({ action, app, package: packageName, steps }: Input) {
  const opened = app ?? packageName
  if (action === 'open_app' && typeof opened === 'string' && !isBlank(opened)) {
    return `操作手机(打开「${short(opened, 20)}」)`
  }
  return Array.isArray(steps) && steps.length ? `操作手机(连做 ${steps.length} 步)` : '操作手机'
}

function phoneCalls({ calls, callee_name }: Input) {
  if (!Array.isArray(calls)) return `打电话${quoted(callee_name, 20)}`
  const [first] = calls
  const others = calls.length > 1 ? `等 ${calls.length} 家` : ''
  return `打电话${quoted(isRecord(first) ? first.callee_name : undefined, 20)}${others}`
}
