import { assistantComposers } from './testAssistants.tsx'
import type { Step } from './testControls.ts'
import { chatTab, type Opens, office, workbench } from './testRooms.tsx'

export interface Composer {
  open: Opens
  steps: readonly Step[]
  field: string
  /** Enter sends where there is no button for it. */
  press?: string
  /** The buttons that lead away from the field. */
  leads?: RegExp
  /** The button that has the focus after sending, unless the field has kept it. */
  after?: string
}

export const composers: Record<string, Composer> = {
  ...assistantComposers,
  'a chat': { open: chatTab, steps: [/^徒步/], field: '发消息' },
  'a note to a task': {
    open: workbench,
    steps: [/^任务/, /写一封给供应商的邮件/, '回复'],
    field: '任务批注',
    press: '发送回复',
    leads: /^收起/,
    after: '补充',
  },
  'a comment on a result': {
    open: workbench,
    steps: [/^成果/, /^改版说明/],
    field: '发表评论',
  },
  'a comment on a report': {
    open: office('rep'),
    steps: ['写汇报', ['正文', '都做完了'], '提交', /都做完了/],
    field: '写下你的评论',
    press: '发送',
  },
}

interface HalfWritten extends Pick<Composer, 'open' | 'steps' | 'field'> {
  /** What leads away from the text and back to it; without that, the screen goes and is opened anew. */
  detour?: readonly Step[]
}

const talking = ['切换到语音', '切换到键盘']

export const halfWritten: Record<string, HalfWritten> = {
  'an assistant, after talking': { ...composers['a conversation with an assistant']!, detour: talking },
  'a chat, after talking': { ...composers['a chat']!, detour: talking },
  'a chat, after an emoji': {
    ...composers['a chat']!,
    detour: ['切换到语音', '表情', '切换到键盘'],
  },
  'a comment on a result, after talking': { ...composers['a comment on a result']!, detour: talking },
  'a note to a task, folded meanwhile': {
    ...composers['a note to a task']!,
    detour: ['收起', '继续编辑'],
  },
  'a message of code': { open: chatTab, steps: [/^徒步/, '更多', '代码块'], field: '粘贴或输入代码' },
  'a moment': { open: chatTab, steps: [/^朋友圈/, '添加', '发朋友圈'], field: '这一刻的想法' },
}
