import type { Step } from './testControls.ts'
import { bench, nothing, type Opens, office } from './testRooms.tsx'

interface Composer {
  open: Opens
  steps?: readonly Step[]
  field: string
  press: string
  /** Buttons that lead away from the field. */
  takesFocus?: RegExp
  /** What has the focus after sending, unless the field has kept it. */
  next?: string
}

export const composers: Record<string, Composer> = {
  'a chat': {
    open:
      ({ ctl }) =>
      () => <MobileIM ctl={ctl} wide={false} />,
    steps: [/^徒步/],
    field: '发消息',
    press: '发送',
  },
  'a note to a task': {
    open: workbench,
    steps: [/^任务/, /写一封给供应商的邮件/, '回复'],
    field: '任务批注',
    press: '发送回复',
    takesFocus: /^收起/,
    next: '补充',
  },
  'a comment on a report': {
    open: office('rep'),
    steps: ['写汇报', ['正文', '都做完了'], '提交', /都做完了/],
    field: '写下你的评论',
    press: '发送',
  },
}
