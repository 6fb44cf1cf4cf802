/*
 * Lists the forms of the app, each with a way to open it, the steps that fill it in and the button
 * that sends. Forms of the assistants, the drive, chats and remote control come from their own
 * tables and are merged here. Most openers draw a component with the controller of `here`; those
 * whose component takes a callback or a backend instead get `done`, which waits on the held line
 * and then answers or throws. Steps have to run in order, since some open the sheet whose fields
 * the next ones fill.
 */
import { useState } from 'react'
import { SubAccountsPage } from '#account/members/SubAccountsPage.tsx'
import { AccountSecurityPage } from '#account/security/AccountSecurityPage.tsx'
import { RealNameSheet } from '#account/security/RealNameSheet.tsx'
import { SessionRenameSheet } from '#agent/sessions/SessionRenameSheet.tsx'
import { KnowledgeBasePage } from '#hosts/knowledge/KnowledgeBasePage.tsx'
import { MailBeingWritten } from '#mail/compose/MailBeingWritten.ts'
import { MailCompose } from '#mail/compose/MailCompose.tsx'
import { AccountForm, type FormParts } from '#mail/setup/AccountForm.ts'
import { AccountSheet } from '#mail/setup/AccountSheet.tsx'
import { RemoteAssistCreateSheet } from '#remote/assist/view/RemoteAssistCreateSheet.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { SpaceSwitcher } from '#workbench/spaces/SpaceSwitcher.tsx'
import { NewTaskBox } from '#workbench/tasks/list/NewTaskBox.tsx'
import { assistantForms } from './testAssistants.tsx'
import type { Step } from './testControls.ts'
import { driveForms } from './testDriveScreens.tsx'
import { imForms } from './testImForms.tsx'
import { remoteForms } from './testRemoteForms.tsx'
import { bench, nothing, type Opens } from './testRooms.tsx'
import type { HeldLine, Here } from './testScreenPhone.ts'

/**
 * `steps` stop short of `press`: they leave the form filled in but not sent. A form that can be
 * sent as it opens has no steps.
 */
export interface Form {
  open: Opens
  /** What somebody does there, and the button that sends. */
  steps?: readonly Step[]
  press: string | RegExp
  /** What else may be pressed meanwhile. */
  also?: RegExp
  /** What was typed is still there after a refusal. */
  isTold?: boolean
  /** Why Back may leave it before there is an answer. */
  mayLeave?: string
}

/** What plug-ins of the phone do, and callers, waits on the same line here. */
const done = async (line: HeldLine, answer: object = {}) => {
  // A line that lets nothing through becomes an exception, so the component meets the same refusal
  // as from a failing call.
  if (!(await line.pass('something'))) throw new Error('不行')
  return answer
}

/**
 * In a spread the later key wins, so a name used in two tables would silently drop the earlier
 * form.
 */
export const forms: Record<string, Form> = {
  ...assistantForms,
  ...driveForms,
  ...imForms,
  ...remoteForms,
  'a member account': {
    open:
      ({ ctl }) =>
      () => <SubAccountsPage ctl={ctl} onBack={nothing} />,
    steps: ['创建子账号', ['子账号名', 'alice'], ['初始密码', 'heron-42-Maple']],
    press: '创建',
  },
  'a legal name': {
    open:
      ({ ctl }) =>
      (close) => <RealNameSheet ctl={ctl} onClose={close} onVerified={close} />,
    steps: [
      ['真实姓名', '林陌'],
      ['二代居民身份证号', '11010519491231002X'],
    ],
    press: '提交认证',
  },
  'a password': {
    // /^新密码/ is anchored because the label 再输一次新密码 contains the same words; without the anchor the
    // pattern would fit both fields.
    open:
      ({ ctl }) =>
      () => <AccountSecurityPage ctl={ctl} onBack={nothing} onDeleteAccount={nothing} />,
    steps: [
      '修改',
      ['当前密码', 'heron-41-Maple'],
      [/^新密码/, 'heron-42-Maple'],
      ['再输一次新密码', 'heron-42-Maple'],
    ],
    press: '确认',
  },
  'the name of a conversation': {
    // The sheet saves through a callback and not through the controller, so `done` puts that
    // callback on the held line.
    open:
      ({ line }) =>
      (close) => <SessionRenameSheet title="周报" onClose={close} onSave={() => done(line)} />,
    steps: [['对话名称', '月报']],
    press: '保存',
    mayLeave: 'a notice tells what has become of it',
  },
  'a knowledge base': {
    // The pattern /./ fits every name that isn't empty, so no button is ruled out while this form
    // waits.
    open:
      ({ ctl }) =>
      () => <KnowledgeBasePage ctl={ctl} onBack={nothing} />,
    steps: ['新建知识库', ['知识库名字', '咖啡']],
    press: '建',
    also: /./,
    isTold: false,
  },
  'help with a computer': {
    open:
      ({ ctl }) =>
      (close) => (
        <RemoteAssistCreateSheet
          ctl={ctl}
          peer="lin"
          peerName="林"
          latestId={async () => undefined}
          onClose={close}
          onCreated={close}
        />
      ),
    press: '发送邀请',
  },
  'a task': {
    open: bench((workbench) => <NewTaskBox workbench={workbench} />),
    steps: [['新任务', '订会议室'], '添加'],
    press: '确认添加',
    isTold: false,
  },
  'a space': {
    open: bench((workbench) => <SpaceSwitcher workbench={workbench} />),
    steps: [/^切换工作台/, '新建工作台', ['', '周年庆']],
    press: '创建并进入',
  },
  'a mail': {
    // The text is there from the start, so no steps are needed. Each command answers with the same
    // draft plus an id, as if it had been stored; a refused line throws instead.
    open({ line }) {
      const draft = { to: 'ann@b.cn', cc: '', subject: '', body: '七点见。' }
      const backend = { command: () => done(line, { draft: { id: 'd', ...draft } }), cancel: nothing }
      const mail = new MailBeingWritten({ id: 'a', email: 'a@b.cn' }, backend as never, draft)
      return () => <MailCompose mail={mail} onBack={nothing} onSent={nothing} onDeleted={nothing} />
    },
    press: '保存草稿',
  },
  'a mailbox': {
    // Drawn as a component of its own, because the form must be kept in state.
    open: (here) => (close) => <Mailbox {...here} close={close} />,
    steps: [
      ['邮箱', 'a@163.com'],
      ['授权码', 'abcd'],
    ],
    press: '保存并同步',
    isTold: false,
  },
}

function Mailbox({ ctl, line, close }: Here & { close: Close }) {
  // The initializer runs once for a mounted component. A form made anew at each drawing would lose
  // what was typed.
  const [form] = useState(() => {
    const directory = () => ({ upsert: () => done(line) })
    const parts = { directory, backend: {}, canEnterServers: false, isListed: () => false }
    // The cast covers that only a few parts are given. `upsert` is the one call that waits on the
    // line, and saving closes the sheet.
    return new AccountForm({ ...parts, onSaved: close, onChanged: nothing } as unknown as FormParts)
  })
  return <AccountSheet ctl={ctl} form={form} onClose={close} />
}
