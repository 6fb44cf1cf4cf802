/*
 * Forms around chats, friends, bots and groups, for the table of all forms. Where a form needs
 * something that exists already, its opener creates it first, through `order` or a signed-in
 * request, and only then returns the drawing function. `chats` wraps a component and gives an
 * opener itself, so entries with a set-up call its result with `here` at the end. Set-up and
 * screen have to use the same controller, because messagingFor is asked by it.
 */
import { bindAiConsentController } from '#account/consent/aiConsent.ts'
import { ForwardToAiSheet } from '#forward/ai/ForwardToAiSheet.tsx'
import { ForwardMessagesSheet } from '#forward/chat/ForwardMessagesSheet.tsx'
import { BotManager } from '#im/bots/BotManager.tsx'
import { messagingFor } from '#im/data/Messaging.ts'
import { BotRenameSheet } from '#im/home/contacts/BotRenameSheet.tsx'
import { IncomingRequests } from '#im/home/contacts/FriendRequests.tsx'
import { RemarkSheet } from '#im/home/contacts/RemarkSheet.tsx'
import { AddFriendSheet } from '#im/home/plus/AddFriendSheet.tsx'
import { GroupCreation } from '#im/home/plus/GroupCreation.tsx'
import { MobileIM } from '#im/MobileIM.tsx'
import { registerConsentPrompt } from '#shared/account/aiConsent.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { Form } from './testForms.tsx'
import { chats, type Opens } from './testRooms.tsx'
import type { Here } from './testScreenPhone.ts'

/** A group of the user's own, among all chats. */
const ownGroup: Opens = async ({ ctl }) => {
  const { chats, signIn } = messagingFor(ctl)
  const body = { title: '骑行', members: ['lin'], agents: [], groupKind: 'personal' }
  await signIn.ask('POST', '/app/im/groups', { body })
  // Without this the new group might not be in the list yet when the first step looks for /^骑行/.
  await chats.refreshConversations()
  return () => <MobileIM ctl={ctl} wide={false} />
}

/** What Lin has written, to be passed on. */
async function messageOfLin({ ctl, order }: Here) {
  // The chat comes from the answer, while the message handed to the sheets is built by hand with
  // the same text and sender.
  const { conv = '' } = await order('message', { from: 'lin', text: '七点见' })
  await messagingFor(ctl).chats.refreshConversations()
  return {
    conv,
    message: { seq: 1, id: 'm', sender: 'lin', type: 'text', body: '七点见', at: 1 } as ImMessage,
  }
}

/** Why Back may leave it. */
const told = 'it goes on, and a notice tells what has become of it'

export const imForms: Record<string, Form> = {
  'a friend': {
    open: chats((close) => <AddFriendSheet close={close} />),
    steps: [['用户名', 'lin']],
    press: '添加好友',
    also: /^复制/,
  },
  'a name for a friend': {
    open: chats((close) => <RemarkSheet username="lin" close={close} />),
    steps: [['备注名', '林']],
    press: '保存',
  },
  'an answer to somebody who wants to be a friend': {
    async open(here) {
      // The request has to exist before the list is drawn, or there is nothing to accept.
      await here.order('befriend', { from: 'zhou', text: '我是周敏' })
      return chats(() => <IncomingRequests />)(here)
    },
    press: '接受',
  },
  'a bot': {
    open: chats((close) => <BotManager onClose={close} />),
    steps: ['创建机器人', ['给机器人起个名字', '订单']],
    press: '创建',
  },
  'the name of a bot': {
    async open(here) {
      const { ask } = messagingFor(here.ctl).signIn
      // Renaming needs a bot that the server knows, so one is created and its id taken from the
      // answer. The other fields are filled in by hand.
      const bot = (await ask('POST', '/app/im/bots', { body: { name: '天气' } }))?.ok
      const known = { id: String(bot?.id), name: '天气', createdAt: 0 }
      return chats((close) => <BotRenameSheet bot={known} close={close} />)(here)
    },
    steps: [['新名字', '气象']],
    press: '保存',
  },
  'a group': {
    async open(here) {
      // The choice of a kind of group is passed before anything is drawn. The steps start with the
      // name and the members, so they rely on `next` having been called after the sheet was
      // opened.
      const { creation } = messagingFor(here.ctl).groups
      creation.openGroupTypeSheet()
      creation.next()
      return chats(() => <GroupCreation />)(here)
    },
    steps: [['群名', '爬山'], /^Rachel/],
    press: /^创建/,
    mayLeave: 'all of it is kept, and a notice tells of a refusal',
  },
  'what a group announces': {
    open: ownGroup,
    steps: [/^骑行/, '群设置', /^群公告/, '编辑', ['群公告', '周六八点']],
    press: '发布',
    also: /./,
    mayLeave: 'its text is kept, and a notice tells of a refusal',
  },
  'a message that is passed on': {
    async open(here) {
      // The message is written anew at each opening, and its chat goes to the sheet along with it.
      const { conv, message } = await messageOfLin(here)
      return (close) => (
        <ForwardMessagesSheet ctl={here.ctl} conv={conv} messages={[message]} onClose={close} />
      )
    },
    steps: [/^文件传输助手/, ['给这条加句话', '看看']],
    press: /^发送/,
    mayLeave: told,
  },
  'a message for an AI': {
    async open(here) {
      const { conv, message } = await messageOfLin(here)
      bindAiConsentController(here.ctl)
      // The question for consent is answered with yes at once, so no prompt comes between 确认转发 and
      // the sending.
      registerConsentPrompt(async () => true)
      return (close) => <ForwardToAiSheet ctl={here.ctl} conv={conv} message={message} onClose={close} />
    },
    steps: ['小满', ['附言', '看看']],
    press: '确认转发',
    mayLeave: told,
  },
}
