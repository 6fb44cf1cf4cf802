/*
 * Sends messages, tasks, cards and records through many screens and checks that nothing going out
 * holds the user's own name for Lin, the folder of their files or the real name of a colleague.
 * The set-up plants these secrets and has `note` collect the outgoing data in `sent`. Each entry
 * of `ways` then opens a screen, takes its steps and names the text that others must get instead.
 * The loop at the end runs them all against the same account, so chats and groups pile up from
 * case to case.
 */
import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ForwardMessagesSheet } from '#forward/chat/ForwardMessagesSheet.tsx'
import { ShareContactSheet } from '#forward/chat/ShareContactSheet.tsx'
import { ForwardSheet } from '#forward/content/ForwardSheet.tsx'
import { messagingFor } from '#im/data/Messaging.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { RemoteAssistCreateSheet } from '#remote/assist/view/RemoteAssistCreateSheet.tsx'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { parseResultShareLink } from '#shared/results/resultShare.ts'
import { resultsOf } from '#workbench/results/Results.ts'
import { GroupWorkbench } from '#workbench/screen/GroupWorkbench.tsx'
import { type Step, take } from './testControls.ts'
import { chatTab, groupWorkbench, nothing, type Opens } from './testRooms.tsx'
import type { Here } from './testScreenPhone.ts'
import { here, line, show } from './testShow.tsx'

/** What only the user knows: their own name for Lin, and where the files of their computer lie. */
const remark = '欠钱不还'
const folder = '/Users/demo'
/** What only the firm knows: the real name of a colleague, who calls herself otherwise. */
const realName = '柳雨薇'
const nickname = '赵晓东'
/**
 * A link whose target gives away the folder. Sent on, it has to read 做好了：六月复盘.pdf: the label
 * stays, the path goes.
 */
const reply = `做好了：[六月复盘.pdf](${folder}/客户/六月复盘.pdf)`

/** All that the relay gets from now on, as whoever receives it may read it. */
const sent: string[] = []

function note(data: unknown) {
  const text = typeof data === 'string' ? data : ''
  // The card is a link inside the text, and the match ends before a closing bracket, so that
  // Markdown around it isn't taken along.
  const [card] = /pemberlo:\/\/result\/[^)]+/.exec(text) ?? []
  // A secret inside a card needn't be readable in its link. The parsed card is put behind the text
  // as JSON, so that one search covers both, and `told` can name a field such as
  // "createdName":"林夏".
  sent.push(text + JSON.stringify(parseResultShareLink(card) ?? ''))
}

// The order counts: the colleague needs their real name before the directory is fetched, or the
// screens couldn't offer it. The recorder comes last, so the set-up itself isn't noted.
beforeAll(async () => {
  agreeToAi()
  await contactsFor(here.ctl).saveRemark('lin', remark)
  const { org } = await here.order('organisation')
  await here.control('employ', { account: 'staff1', org, realName })
  await orgDirectoryFor(here.ctl).refreshOrgDirectory()
  line.onSent = note
})

/** Chooses Lin by the user's own name. */
const mentionLin = (field: string): Step[] => [[field, '@'], new RegExp(`^${remark}`)]

const chatWithLin: Opens = async (room) => {
  // The message comes before the tab is opened, so that there is a chat with Lin to choose.
  await room.order('message', { from: 'lin', text: '周六去吗？' })
  return chatTab(room)
}

const groupWithLin: Opens = async (room) => {
  const { conv = '' } = await room.order('group', { title: '夜骑', members: ['lin'] })
  await room.order('message', { from: 'lin', conv, text: '带灯' })
  return chatTab(room)
}

/** A colleague among people from outside. */
const groupOfColleague = async (room: Here) => {
  // With Lin in it the group isn't the firm's own, so the real name of staff1 mustn't be used
  // there, though the user sees it.
  const { conv = '' } = await room.order('group', { title: '羽毛球', members: ['staff1', 'lin'] })
  await room.order('message', { from: 'staff1', conv, text: '带拍子' })
  return conv
}

const chatsWithColleague: Opens = async (room) => {
  await groupOfColleague(room)
  return chatTab(room)
}

/** One that the user leads, and may write for. */
const ownGroup: Opens = async (room) => {
  const { username = '' } = room.ctl
  const { conv } = await room.control('group', { account: 'lin', title: '读书会', members: [username] })
  await room.order('message', { from: 'lin', conv, text: '第一章' })
  return chatTab(room)
}

/**
 * A message as the assistant would have written it, with the path in its body. Other cases spread
 * it and change the sender.
 */
const said = {
  seq: 1,
  id: 'm',
  sender: 'agent:c1',
  agent: true,
  type: 'text',
  body: reply,
  at: 1,
} as ImMessage

/**
 * One way for words to leave. A step that is a function does its own clicking; any other is handed
 * to `take`.
 */
interface Way {
  open: Opens
  steps: readonly (Step | (() => Promise<unknown>))[]
  /** What others get instead. */
  told: string
}

/**
 * The click puts the focus into the last field of that name, as Enter goes to whatever has the
 * focus.
 */
const enterIn = (field: string) => async () => {
  await page.getByRole('textbox', { name: field }).last().click()
  await userEvent.keyboard('{Enter}')
}

/**
 * Lin is found by the private name, since that is what the user sees; only what is sent must
 * differ.
 */
const toLin = [new RegExp(`^${remark}`), /^发送/]
const toOwnDevices: Step[] = [['搜索', '文件传输助手'], /^文件传输助手/, /^发送/]

const ways: Record<string, Way> = {
  'an "@" in a group': {
    open: groupWithLin,
    steps: [/^夜骑/, ...mentionLin('发消息'), enterIn('发消息')],
    told: '@林夏',
  },
  'a long press on a face': {
    open: groupWithLin,
    steps: [
      /^夜骑/,
      () => page.getByRole('button', { name: '查看资料' }).first().click({ delay: 600 }),
      enterIn('发消息'),
    ],
    told: '@林夏',
  },
  'a name that was typed, not chosen': {
    open: groupWithLin,
    steps: [/^夜骑/, ['发消息', `带灯 @${remark} 别忘了`], enterIn('发消息')],
    told: '带灯 @林夏 别忘了',
  },
  'an "@" for a colleague among outsiders': {
    open: chatsWithColleague,
    steps: [/^羽毛球/, ['发消息', '@'], new RegExp(`^${realName}`), enterIn('发消息')],
    told: `@${nickname}`,
  },
  'a long press on the face of a colleague among outsiders': {
    open: chatsWithColleague,
    steps: [
      /^羽毛球/,
      () => page.getByRole('button', { name: '查看资料' }).first().click({ delay: 600 }),
      enterIn('发消息'),
    ],
    told: `@${nickname}`,
  },
  'the real name of a colleague, typed among outsiders': {
    open: chatsWithColleague,
    steps: [/^羽毛球/, ['发消息', `@${realName} 几点？`], enterIn('发消息')],
    told: `@${nickname} 几点？`,
  },
  'a task for a colleague among outsiders': {
    open: async (room) => {
      // The workbench belongs to the mixed group, so a task there is read by an outsider too.
      const conv = await groupOfColleague(room)
      const place = { room: 'workbench' as const, conv, title: '羽毛球' }
      return () => <GroupWorkbench ctl={room.ctl} place={place} onBack={nothing} />
    },
    steps: [/^任务/, ['新任务', `@${realName} 订场地`], '添加', '添加并指派'],
    told: `@${nickname} 订场地`,
  },
  'a task for Lin': {
    open: groupWorkbench(),
    steps: [/^任务/, ['新任务', `@${remark} 订会议室`], '添加', '添加并指派'],
    told: '@林夏 订会议室',
  },
  'an "@" in a comment': {
    open: groupWorkbench(),
    steps: [/^成果/, /^改版说明/, ...mentionLin('发表评论'), enterIn('发表评论')],
    told: '@林夏',
  },
  'an "@" in a note to a task': {
    open: groupWorkbench(),
    steps: [/^任务/, /写一封给供应商的邮件/, '回复', ...mentionLin('任务批注'), '发送回复'],
    told: '@林夏',
  },
  'an "@" in what is said of a finished task': {
    open: groupWorkbench(),
    steps: [/^任务/, /^盘点库存/, ['完成回复', `@${remark} 都在`], '完成'],
    told: '@林夏 都在',
  },
  'an "@" in what goes with several tasks': {
    open: groupWorkbench(),
    steps: [
      ...[/^任务/, '批量委派', /订下周的会议室/, /^指定 AI 同事/, /小满/],
      ...[['补充说明（可选）', `@${remark} 有钥匙`] as const, '委派 1 项任务'],
    ],
    told: '@林夏 有钥匙',
  },
  'an "@" in a result': {
    open: groupWorkbench(),
    steps: [/^成果/, '新建成果', ['正文', `@${remark} 开场`], '保存'],
    told: '@林夏 开场',
  },
  'an "@" in the announcement of a group': {
    open: ownGroup,
    steps: [/^读书会/, '群设置', /^群公告/, '编辑', ['群公告', `@${remark} 带书`], '发布'],
    told: '@林夏 带书',
  },
  'an "@" in the name of a group': {
    open: ownGroup,
    steps: [/^读书会/, '群设置', /^群聊名称/, ['群聊名称', `听 @${remark} 读书`], enterIn('群聊名称')],
    told: '听 @林夏 读书',
  },
  'an "@" in what a group has to do': {
    open: groupWithLin,
    steps: [
      /^夜骑/,
      () => page.getByRole('button', { name: '更多' }).first().click(),
      ...['群待办', ['加一条待办…', `@${remark} 订桌`] as const, '添加'],
    ],
    told: '@林夏 订桌',
  },
  'an "@" in the words that go along with something': {
    open: async (room) => {
      // Called only for the group and its message; the chat tab it returns is dropped, and the
      // sheet is drawn in its place.
      await groupWithLin(room)
      return (close) => <ForwardSheet ctl={room.ctl} payload={{ origin: '', text: '路线' }} onClose={close} />
    },
    steps: [/^夜骑/, ['给这条加句话(选填)', `@${remark} 看看`], /^发送/],
    told: '@林夏 看看',
  },
  'a record of a chat': {
    open: chatWithLin,
    steps: [
      new RegExp(`^${remark}`),
      () => page.getByText('周六去吗？').nth(1).click({ button: 'right' }),
      () => page.getByRole('dialog', { name: '消息操作' }).getByRole('button', { name: '更多' }).click(),
      ...['多选', '合并转发'],
      ...toOwnDevices,
    ],
    told: '与林夏的聊天记录',
  },
  'a record of a chat with a colleague': {
    open: async ({ ctl, order }) => {
      const { conv = '' } = await order('message', { from: 'staff1', text: '周六去吗？' })
      // The new chat has to be among the known conversations before the sheet is drawn, as the
      // title of the record names the other side.
      await messagingFor(ctl).chats.refreshConversations()
      const messages = [{ ...said, sender: 'staff1', agent: false, body: '周六去吗？' }]
      return (close) => (
        <ForwardMessagesSheet ctl={ctl} conv={conv} messages={messages} merge onClose={close} />
      )
    },
    steps: toOwnDevices,
    told: `与${nickname}的聊天记录`,
  },
  'a result that Lin has made': {
    open: groupWorkbench(),
    steps: [/^成果/, /^三家店备货清单/, '分享到聊天', ...toOwnDevices],
    told: '"createdName":"林夏"',
  },
  'a result that names a file': {
    open: groupWorkbench((workbench) => resultsOf(workbench).write({ op: 'create', text: reply })),
    steps: [/^成果/, /六月复盘/, '分享到聊天', ...toLin],
    told: '"text":"做好了：六月复盘.pdf"',
  },
  'Lin’s contact card': {
    // The card goes out with the username, which is no secret, and without the remark.
    open:
      ({ ctl }) =>
      (close) => <ShareContactSheet ctl={ctl} username="lin" onClose={close} />,
    steps: toOwnDevices,
    told: '[个人名片] lin',
  },
  'help that is offered': {
    // The sheet is given the private name on purpose: it may show it to the user, but the
    // invitation may only carry the username.
    open:
      ({ ctl }) =>
      (close) => (
        <RemoteAssistCreateSheet
          ctl={ctl}
          peer="lin"
          peerName={remark}
          latestId={async () => undefined}
          onClose={close}
          onCreated={nothing}
        />
      ),
    steps: ['发送邀请'],
    told: '"to":"lin"',
  },
  'an answer of the assistant': {
    open:
      ({ ctl }) =>
      (close) => (
        <ForwardSheet ctl={ctl} host="pc-studio" payload={{ origin: '助理', text: reply }} onClose={close} />
      ),
    steps: toLin,
    told: '"做好了：六月复盘.pdf"',
  },
  'an answer from a chat': {
    // No conversation is given here, so only the message itself tells that an assistant wrote it.
    open:
      ({ ctl }) =>
      (close) => <ForwardMessagesSheet ctl={ctl} conv="" messages={[said]} onClose={close} />,
    steps: toLin,
    told: '"做好了：六月复盘.pdf"',
  },
  'an answer that was kept among the own devices': {
    // Here the message bears the user's own name and isn't marked as an agent's, yet the path in
    // it has to go all the same.
    open:
      ({ ctl }) =>
      (close) => (
        <ForwardMessagesSheet
          ctl={ctl}
          conv={`s:${ctl.username}`}
          messages={[{ ...said, sender: ctl.username ?? '', agent: false }]}
          onClose={close}
        />
      ),
    steps: toLin,
    told: '"做好了：六月复盘.pdf"',
  },
}

test.each(Object.entries(ways))('%s tells others nothing that only the user knows', async (_, way) => {
  const { unmount } = await show(await way.open(here))
  // Emptied after the screen is up, so that only what the steps send is judged.
  sent.length = 0
  for (const step of way.steps) await (typeof step === 'function' ? step() : take([step]))
  // Waiting for the expected text comes first: an empty `sent` holds no secret either, and the
  // check below would pass before anything had gone out.
  await expect.poll(() => sent.join('\n')).toContain(way.told)
  // More may follow the expected text, so the line has to come to rest before the search.
  await line.rests()
  const secrets = [remark, folder, realName]
  // Comparing the offending texts with an empty list, rather than counting them, shows in a
  // failure what got out.
  expect(sent.filter((text) => secrets.some((secret) => text.includes(secret)))).toEqual([])
  await unmount()
})

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
