/*
 * Describes things that can be reached in two ways: straight, or by a detour on which something
 * else was searched, chosen or half written. Both ways start from the same `open`, so what the
 * detour leaves behind is what could set them apart. Entries for assistants, drive and office come
 * from their own modules and are merged with those written here.
 */
import { KnowledgeBasePage } from '#hosts/knowledge/KnowledgeBasePage.tsx'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Interpreter } from '#voice/interpret/Interpreter.ts'
import { LanguagePicker } from '#voice/interpret/screen/LanguagePicker.tsx'
import { assistantNextThings } from './testAssistants.tsx'
import type { Step } from './testControls.ts'
import { driveNextThings } from './testDriveScreens.tsx'
import { officeNextThings } from './testOfficeNextThings.tsx'
import { chatTab, nothing, type Opens, office, workbench } from './testRooms.tsx'

export interface NextThing {
  open: Opens
  /** The straight way to it. */
  steps: readonly Step[]
  /** The way by something else, in which somebody has searched, chosen or written. */
  detour: readonly Step[]
}

/**
 * The three lists are spread first, so an entry below would replace one of theirs with the same
 * name.
 */
export const nextThings: Record<string, NextThing> = {
  ...assistantNextThings,
  ...driveNextThings,
  ...officeNextThings,
  'another month of payslips': {
    open: office('pay'),
    steps: ['发放管理', '2026-04'],
    detour: ['发放管理', /^已推送/, '2026-04'],
  },
  'the other side of a talk': {
    // Loading and the switch to 'talk' are finished before the drawing function is returned, so
    // the picker isn't drawn for an interpreter that is still loading.
    async open() {
      // Both directions are listed, so zh and en can each be source or target when the two sides
      // are swapped.
      const languages = [
        { source: 'zh', target: 'en' },
        { source: 'en', target: 'zh' },
      ]
      const voices = ['zh_female_vv_uranus_bigtts']
      const capabilities = async () => ({ scope: '', price: '1', pairs: languages, voices })
      // `onLinkRestored` gives back the function `nothing` itself, as something to call later. The
      // object has just these three members, and `as never` lets it pass for the full type.
      const host = { capabilities, onLinkRestored: () => nothing, start: nothing }
      const interpreter = new Interpreter(host as never, memoryKeyValue())
      await interpreter.load()
      interpreter.setMode('talk')
      return (close) => <LanguagePicker interpreter={interpreter} first="top" close={close} />
    },
    steps: ['交换上下位置', 'Vivi'],
    detour: [/^下方/, 'Vivi', '交换上下位置', /^上方/],
  },
  'another chat': {
    open: chatTab,
    steps: [/^露营/],
    detour: [/^徒步/, ['发消息', '半句'], '返回', /^露营/],
  },
  'another task': {
    open: workbench,
    steps: [/^任务/, /^整理门店照片/],
    detour: [/^任务/, /写一封给供应商的邮件/, '回复', ['任务批注', '半句'], '返回', /^任务/, /^整理门店照片/],
  },
  'another result': {
    open: workbench,
    steps: [/^成果/, /^新店选址计划/],
    detour: [/^成果/, /^改版说明/, '搜索评论', ['发表评论', '半句'], '返回', /^成果/, /^新店选址计划/],
  },
  'another space': {
    open: workbench,
    steps: [/^切换工作台/, /^开新店/, /^任务/, '已完成'],
    detour: [
      /^成果/,
      '搜索成果',
      ['', '晨会'],
      '关闭',
      /^任务/,
      ['新任务', '半句'],
      '已完成',
      ['搜索已完成任务', '月报'],
      '关闭',
      /^切换工作台/,
      /^开新店/,
      /^任务/,
    ],
  },
  'another department': {
    open: office('members'),
    steps: [/^市场部/],
    detour: [/^销售部/, ['搜索姓名', '赵'], '返回组织成员', /^市场部/],
  },
  'another kind of approval': {
    open: office('compose'),
    steps: [/出差/],
    detour: [/请假/, ['事由', '半句'], '更换审批类型', '放弃', /出差/],
  },
  'another knowledge base': {
    open:
      ({ ctl }) =>
      () => <KnowledgeBasePage ctl={ctl} onBack={nothing} />,
    steps: [/^Roastery/],
    detour: [/^门店运营手册/, /^问答/, '添加问答', ['问题', '半句'], '返回', /^Roastery/],
  },
}
