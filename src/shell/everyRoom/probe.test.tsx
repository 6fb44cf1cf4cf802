/*
 * Prints which names can be used on a number of screens, each opened by an Opens function and then
 * led on by a few steps. It compares nothing: what it yields is one console line for each probe.
 * All probes share the one signed-in `here`, so what an earlier one ordered may still be there for
 * a later one.
 */
import { test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { CloudDriveScreen } from '#drive/screen/CloudDriveScreen.tsx'
import { KnowledgeBasePage } from '#hosts/knowledge/KnowledgeBasePage.tsx'
import { AgentChatScreen } from '#agent/chat/AgentChatScreen.tsx'
import { interpreterOf } from '#miniapps/interpreter/interpreterOf.ts'
import { LanguagePicker } from '#voice/interpret/screen/LanguagePicker.tsx'
import { Opened, Over } from '#ui/layers/Over.tsx'
import { signInHere } from './testScreenPhone.ts'
import { take, usableNames, type Step } from './testControls.ts'
import { chatTab, nothing, office, workbench, type Opens } from './testRooms.tsx'

setLocale('zh')
const here = await signInHere()
const drive: Opens = async ({ ctl, order }) => { await order('busyDrive'); return () => <CloudDriveScreen ctl={ctl} onBack={nothing} /> }
const know: Opens = ({ ctl }) => () => <KnowledgeBasePage ctl={ctl} onBack={nothing} />
/**
 * The interpreter is loaded before the picker is first drawn.
 */
const lang: Opens = async ({ ctl }) => { const i = interpreterOf(ctl); await i.load(); return (close) => <LanguagePicker interpreter={i} first="top" close={close} /> }
const probes: Record<string, [Opens, Step[]]> = {
  chats: [chatTab, [/^徒步/]],
  task: [workbench, [/^任务/, /写一封给供应商的邮件/, '回复']],
  tasks: [workbench, [/^任务/]],
  results: [workbench, [/^成果/]],
  member: [office('members'), [/^销售部/]],
  compose: [office('compose'), [/请假/]],
  drive: [drive, [/^门店照片/]],
  qa: [know, [/^门店运营手册/, /^问答/]],
  lang: [lang, [/^下方/]],
  agent: [know, []],
}
void AgentChatScreen
test.each(Object.entries(probes))('%s', async (name, [open, steps]) => {
  const draw = await open(here)
  const { unmount } = await render(
    <div style={{ position: 'relative', display: 'flex', flexDirection: 'column', height: 844 }}>
      <Opened over={new Over(true)}>{(_, close) => draw(close)}</Opened>
    </div>,
  )
  // Steps that fail and steps that take longer than 8 seconds end up in the same catch, so the
  // names of the screen where they got stuck are still printed.
  try { await Promise.race([take(steps), new Promise((_, r) => setTimeout(r, 8000))]) } catch { console.log(name, 'STUCK') }
  await new Promise((r) => setTimeout(r, 1500))
  // Each name is cut to 40 characters, so that one long entry doesn't drown the others.
  console.log(name, usableNames().map((n) => n.slice(0, 40)).join(' | '))
  await unmount()
})
