import { clipStepText, type PhoneStep, parsePhoneSteps } from '#shared/hosts/phoneSteps.ts'
import { isRecord } from '#shared/records.ts'
import { describeStepResult } from './describeStepResult.ts'
import { summarizePhoneSteps } from './summarizePhoneSteps.ts'
import type { DescribeOptions, ResultLine } from './wording.ts'

type ToolInput = Readonly<Record<string, unknown>>

const searchedCharacters = 20_000
/** These tools do nothing on a phone's screen. */
const quietTools = new Set(['phone_devices', 'phone_watch'])

/** What a tool does on the phone, if it is one thing. */
function phoneToolAction(toolName: string, input: ToolInput = {}): string | undefined {
  const { action, mode, steps, direction, selector, x } = input
  switch (toolName) {
    case 'phone_screen':
      return mode === 'image' ? 'screenshot' : 'readScreen'
    case 'phone_notifications':
      return action === 'clear' ? 'clear_notifications' : 'read_notifications'
    case 'phone_settings':
      return 'system_setting'
    case 'phone_act': {
      if (Array.isArray(steps)) return undefined
      const hasPlace = typeof selector === 'string' || typeof x === 'number'
      if (action === 'swipe' && typeof direction === 'string' && hasPlace) return 'scroll'
      return typeof action === 'string' ? action || undefined : undefined
    }
  }
}

interface ToolResult {
  toolName: string
  input?: ToolInput
  /** What the tool wrote. */
  content: string
  isError?: boolean
  /** As the computer wrote them. */
  details?: unknown
}

/** What came of a call, from the steps that the computer reports or else from what the tool wrote. */
export function phoneToolResult(result: ToolResult, options: DescribeOptions): ResultLine {
  const { toolName, input, content, isError, details } = result
  const { t } = options
  const run = parsePhoneSteps(details)
  if (run) return summarizePhoneSteps(run.steps, run.skipped, options)
  if (isRecord(details) && details.kind === 'interrupted')
    return { tone: 'warn', text: t('已中断 · 已发出的动作可能已经生效') }
  const saying = (text: string): ResultLine =>
    isError ? { tone: 'fail', text: t('没成功') } : { tone: 'info', text: t(text) }
  if (toolName === 'phone_task_result') return saying('已记录')
  if (!toolName.startsWith('phone_') || quietTools.has(toolName)) return saying('已完成')

  const action = phoneToolAction(toolName, input)
  if (isError) {
    const code = lastPhoneErrorCode(content)
    return describeStepResult({ action: action ?? '', status: 'failed', ...(code && { code }) }, options)
  }
  if (!action) return { tone: 'info', text: t('已执行') }
  const requested = action === 'open_app' ? clipStepText(input?.app, 40) : undefined
  const step: PhoneStep = { action, status: 'ok', ...(requested && { requested }) }
  return describeStepResult(step, options)
}

/** A tool ends its complaint with the code in brackets: "(E_NOT_FOUND)". */
const lastPhoneErrorCode = (content: string) =>
  [...content.slice(0, searchedCharacters).matchAll(/[(（]((?:E|RELAY|PHONE)_[A-Z0-9_]+)[)）]/g)].at(-1)?.[1]
