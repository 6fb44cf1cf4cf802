/*
 * Builds two short conversations, each opened by a message that did not come from the user: a
 * delegation in one, a colleague's request in the other. The wrappers from markers.ts put sender
 * and id into the text, and Past stamps the messages.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import type { SessionTraits } from '../session.ts'
import { colleagueRequest, delegation } from './markers.ts'
import { Past } from './past.ts'

const hour = 3_600_000

/** Conversations that belong to the AI colleagues of this computer. */
export function colleagueSessions(computer: Computer, now: number): SessionTraits[] {
  const cwd = filesOf(computer).inHome('Documents')
  const mia = new Past('colleague-mia', now - 30 * hour)
    .user(delegation('dlg-3f21', '助理', '把这周的三条进展写成周报，每条一句话，先说结果。'))
    .reply('周报写好了，三条都以结果开头，放在 `Documents/周报.md`。')
    .user('语气可以再轻松一点')
    .reply('改好了：去掉了「已完成」这类字眼，读起来像是在聊天。')
  const leo = new Past('colleague-leo', now - 50 * hour)
    .user(colleagueRequest('小满', '登录页改完了，能帮忙在 320 像素宽的屏幕上走一遍吗？', '7f3a'))
    .reply('走完了：输入框、按钮、错误提示都完整可见，只有隐私链接离底边太近，建议多留 8 像素。')
  // `colleagueId` ties a session to its colleague and is separate from the session's own `id`; the
  // other histories in this folder leave it out.
  return [
    {
      id: 'colleague-mia',
      colleagueId: 'col-mia',
      world: 'code',
      title: '小满',
      cwd,
      messages: mia.messages,
    },
    { id: 'colleague-leo', colleagueId: 'col-leo', world: 'code', title: 'Leo', cwd, messages: leo.messages },
  ]
}
