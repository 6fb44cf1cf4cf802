/*
 * Fills an organisation with two approvals or two reports, so that there is another one to go to.
 * The detours leave half a sentence at the first and give it up with 放弃 before the second is seen.
 */
import type { Organisation } from '#oa/Organisation.ts'
import type { NextThing } from './testNextThings.tsx'
import { office, once } from './testRooms.tsx'

/** Two approvals of different kinds, by whoever looks at them. */
async function fileTwo({ ask, id: org }: Organisation) {
  const day = '2026-05-04'
  const forms = { seal: { paper: '合同' }, trip: { place: '杭州', start: day, end: day } }
  for (const [kind, form] of Object.entries(forms)) {
    // Only the seal names its approver. For the trip this is `false`, which adds nothing to the
    // body.
    const approvers = kind === 'seal' && { approvers: ['staff1'] }
    await ask('POST', '/app/oa/approvals', { body: { org, type: `${org}-${kind}`, form, ...approvers } })
  }
}

async function writeTwo({ ask, path }: Organisation) {
  // They are posted in turn, so 排班 always comes after 盘点.
  for (const title of ['盘点', '排班'])
    await ask('POST', `${path}/reports`, { body: { title, body: '都做完了', kind: 'daily', to: [] } })
}

export const officeNextThings: Record<string, NextThing> = {
  'another approval': {
    // Each has a number of its own.
    open: once(office('inbox', fileTwo)),
    steps: ['我发起的', /^出差/],
    detour: ['我发起的', /^用印/, '评论', ['写评论', '半句'], /^出差/, '放弃'],
  },
  'another report': {
    open: office('rep', writeTwo),
    steps: [/盘点/],
    detour: [/排班/, /评论$/, ['写下你的评论', '半句'], '返回汇报列表', '放弃', /盘点/],
  },
}
