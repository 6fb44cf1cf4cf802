/*
 * Describes office forms: how to open the page, which steps fill in the form and which button
 * sends it. Where needed, the page is opened on an organisation that already has an announcement,
 * a report, an approval or payslips. `also` is a pattern for what else may be used meanwhile, and
 * `mayLeave` gives the reason why the form may be left.
 */
import { NewOrganisationSheet } from '#oa/hub/NewOrganisationSheet.tsx'
import type { OfficePageName } from '#oa/OfficeView.ts'
import type { Organisation } from '#oa/Organisation.ts'
import { AvatarCropper } from '#people/faces/cropper/AvatarCropper.tsx'
import { testPicture } from '#people/faces/testFaces.ts'
import { ReportSheet } from '#people/reports/ReportSheet.tsx'
import type { Form } from './testForms.tsx'
import { office } from './testRooms.tsx'

/** An approval that waits for whoever looks. */
const inbox = office('inbox', ({ id: org }, { order }) => order('seal', { org, paper: '合同' }))

/**
 * The page name and the kind are separate, because the page goes by a short name, such as 'rep',
 * while the kind is also the end of the address that is posted to.
 */
const papers = (page: OfficePageName, kind: 'announcements' | 'reports') =>
  office(page, ({ ask, path }: Organisation) => {
    // For announcements the condition is `false`, and spreading that adds nothing, so the body is
    // just title and text. For reports it adds the kind 'daily' and an empty list of recipients.
    const body = { title: '停电', body: '请保存', ...(kind === 'reports' && { kind: 'daily', to: [] }) }
    return ask('POST', `${path}/${kind}`, { body })
  })

/** The rest of the page stays open to its user. */
const others = /./

/** Why Back may leave it. */
const told = 'nothing is typed there, and a notice tells of a refusal'

/**
 * An entry without `steps` is ready to be sent once it is open, as the punch is. The pattern at
 * the payslips takes any name that doesn't begin with 推送 or 撤回, so 一键推送全部 still matches, because
 * 推送 comes later in it.
 */
export const officeForms: Record<string, Form> = {
  'an organisation': {
    // The sheet needs only `ctl`, for there is no organisation yet when one is being founded.
    open:
      ({ ctl }) =>
      (close) => <NewOrganisationSheet ctl={ctl} close={close} />,
    steps: [['企业名称', '青桐']],
    press: '创建',
  },
  'an announcement': {
    open: office('ann'),
    steps: ['发布公告', ['标题', '停电'], ['正文', '请保存']],
    press: '发布',
  },
  'a report': { open: office('rep'), steps: ['写汇报', ['正文', '都做完了']], press: '提交' },
  'an invitation': { open: office('members'), steps: ['邀请', ['对方用户名', 'lin']], press: '邀请' },
  'the name of an organisation': {
    open: office('settings'),
    steps: [['企业名称', '青桐']],
    press: '保存',
    also: others,
  },
  'a punch': { open: office('att'), press: '上班打卡', also: others },
  'a month of payslips': {
    open: office('pay'),
    steps: ['发放管理'],
    press: /^一键推送全部/,
    also: /^(?!推送|撤回)/,
    mayLeave: told,
  },
  'a word about an approval': {
    open: inbox,
    steps: [/^用印/, '评论', ['写评论', '已寄出']],
    press: '发送评论',
    also: others,
  },
  'another approver': {
    open: inbox,
    steps: [/^用印/, '更多', '转交', /^选择审批人/, /staff2/, '完成'],
    press: '确认',
  },
  'a decision': { open: inbox, steps: [/^用印/, ['审批意见', '可以'], '同意'], press: '确认' },
  'another text of an announcement': {
    open: papers('ann', 'announcements'),
    steps: ['公告管理', '编辑公告', ['正文', '请关机']],
    press: '保存',
  },
  'another text of a report': {
    open: papers('rep', 'reports'),
    steps: [/停电/, '汇报管理', '编辑汇报', ['正文', '请关机']],
    press: '保存',
  },
  'a word about a report': {
    open: papers('rep', 'reports'),
    steps: [/停电/, ['写下你的评论', '收到']],
    press: '发送',
    also: others,
  },
  'a request for approval': {
    open: office('compose'),
    steps: [/用印/, ['文件名称', '合同'], /^审批人/, /staff2/, '完成'],
    press: '提交',
    also: others,
  },
  'a kind of approval': {
    open: office('types'),
    steps: ['新建类型', ['类型名', '采购']],
    press: '保存',
    also: others,
  },
  'the name of a department': {
    open: office('members'),
    steps: [/^市场部/, '部门管理', '重命名', ['部门名称', '品牌部']],
    press: '保存',
  },
  'a group of attendance': {
    open: office('att'),
    steps: ['设置', '新建考勤组', ['组名', '夜班']],
    press: '保存',
  },
  'the one rule of an older relay': {
    open: office('att', ({ id: org }, { control }) => control('outdate', { org, on: true })),
    steps: ['设置', '考勤设置', ['半径', '300']],
    press: '保存',
  },
  'leave for somebody': {
    open: office('att'),
    steps: ['设置', '配额度', ['成员用户名', 'staff1'], ['小时数', '8']],
    press: '保存',
  },
  'the hours of a day of leave': {
    open: office('att'),
    steps: ['设置', '天数显示设置', ['自定义小时', '7']],
    press: '保存企业设置',
  },
  'whose a payslip is': {
    // Nobody goes by the name on it.
    open: office('pay', async ({ ask, id: org, path, signIn }, { control }) => {
      // The real name is emptied before the payroll is ordered. In the other order, the payslips
      // could be matched with a name that is still there, and nothing would be left to bind.
      await ask('POST', `${path}/real-name`, { body: { username: signIn.me, realName: '' } })
      // The month is fixed, so the payslips don't depend on the day on which this runs.
      await control('payroll', { org, month: '2026-06' })
    }),
    steps: ['发放管理', '绑定'],
    press: /staff2/,
    mayLeave: told,
  },
  'who handles salaries': {
    open: office('pay'),
    steps: ['发放管理', /^工资条权限/],
    press: '授予',
    also: others,
  },
  'a face': {
    // This form isn't on an office page, so it takes the line from what it is given and sends
    // through that.
    async open({ line }) {
      // The picture has to be ready first, because the cropper takes a finished file.
      const picture = await testPicture('blue', 60, 20)
      // It ends only when the line lets it through, and fails if the line does, so the cropper
      // sees either outcome. `void` drops the reply, as nobody needs it.
      const send = async () => void (await line.pass('a face'))
      return (close) => <AvatarCropper file={picture} onDone={send} onCancel={close} />
    },
    press: '确定',
    mayLeave: told,
  },
  'a report about somebody': {
    // The report is about the user 'lin', who is given here and not chosen in the steps.
    open:
      ({ ctl }) =>
      (close) => <ReportSheet ctl={ctl} target={{ kind: 'user', username: 'lin' }} onClose={close} />,
    steps: ['诈骗', ['补充说明', '见截图']],
    press: '提交',
  },
}
