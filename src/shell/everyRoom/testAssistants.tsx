/*
 * Describes how tests open the screens around assistants and what they press there. The openers
 * prepare data on the relay or the computer first and then return the function that draws the
 * screen; those for chats and sessions also pass through `withAssistants`, which settles consent
 * and supplies the context for calls. The tables at the end combine these openers with steps:
 * forms to send, ways to a second thing, and fields to write in.
 */
import { useState } from 'react'
import { expect, vi } from 'vitest'
import { bindAiConsentController } from '#account/consent/aiConsent.ts'
import { HostedChatApi } from '#agent/hosted/HostedChatApi.ts'
import { hostedChatFor } from '#agent/hosted/hostedChatFor.ts'
import { HostedChatScreen } from '#agent/hosted/screen/HostedChatScreen.tsx'
import { AssistantMainChat } from '#agent/main/AssistantMainChat.tsx'
import { HostSessionList } from '#agent/sessions/HostSessionList.tsx'
import { sessionPanels } from '#agent/sessions/SessionPanel.ts'
import { AssistantWork } from '#agent/tasks/AssistantWork.ts'
import { WorkSheet } from '#agent/tasks/WorkSheet.tsx'
import { AppAttentionAdapter } from '#attention/inbox/AppAttentionAdapter.ts'
import { AttentionInboxStore } from '#attention/inbox/AttentionInboxStore.ts'
import { InboxSheet } from '#attention/inbox/InboxSheet.tsx'
import { VoiceCallContext } from '#calls/ui/voiceCall.ts'
import { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ensureAiConsent, registerConsentPrompt } from '#shared/account/aiConsent.ts'
import type { Composer } from './testComposers.tsx'
import type { Form } from './testForms.tsx'
import type { NextThing } from './testNextThings.tsx'
import { type Draw, nothing, type Opens, withSendButton } from './testRooms.tsx'

const noCalls = { start: nothing, restore: nothing, minimize: nothing, asks: () => nothing, active: false }

/** Nobody is on the phone, and whoever is asked agrees to the use of AI. */
export async function withAssistants(ctl: MultiNodeController, draw: Draw): Promise<Draw> {
  // The order matters: the controller is bound and a prompt that agrees is registered before
  // consent is asked for. Otherwise the question would find nobody to answer it.
  bindAiConsentController(ctl)
  registerConsentPrompt(async () => true)
  await ensureAiConsent()
  return (close) => <VoiceCallContext value={noCalls}>{draw(close)}</VoiceCallContext>
}

const computer = 'pc-studio'
const computerOf = ({ hosts }: MultiNodeController) => hosts.find(({ device }) => device === computer)!

/** The assistant of one computer after the other. */
function Assistants({ ctl }: { ctl: MultiNodeController }) {
  const [host, setHost] = useState(computerOf(ctl))
  const leading = { onBack: nothing, onOpenSession: nothing, onSwitchHost: setHost }
  // The key makes React build the chat anew when the computer changes, so state held inside the
  // component for one assistant isn't carried over to the other.
  return <AssistantMainChat key={host.device} ctl={ctl} host={host} {...leading} />
}

const assistants: Opens = ({ ctl }) => withAssistants(ctl, () => <Assistants ctl={ctl} />)

/** What somebody works on with a computer. */
const codeSessions: Opens = ({ ctl }) => {
  // Made once per opening and outside the drawing function, so drawing again keeps the same
  // panels.
  const panels = sessionPanels()
  const leading = { onPromoted: nothing, onBack: nothing }
  return withAssistants(ctl, () => (
    <HostSessionList ctl={ctl} host={computerOf(ctl)} panels={panels} {...leading} />
  ))
}

/** Two chats with a model on the relay. */
const hostedChats: Opens = async ({ ctl }) => {
  const api = new HostedChatApi(signedInTo(ctl))
  // Sent one after the other, so 灯笼 is the later chat in each run. Sending both at once would
  // leave their order to chance.
  for (const text of ['帐篷', '灯笼'])
    await api.send((await api.create())!, { text, images: [], model: ctl.hostedModels[0]!.id })
  // What somebody has seen being written looks otherwise.
  await vi.waitFor(async () => expect((await api.sessions()).some(({ running }) => running)).toBe(false))
  return withAssistants(ctl, () => <HostedChatScreen ctl={ctl} chat={hostedChatFor(ctl)} bottom={false} />)
}

interface Request {
  kind: 'permission' | 'question'
  label: string
  request: object
}

/** What assistants wait for. */
const inbox =
  (...requests: readonly Request[]): Opens =>
  async ({ ctl, order }) => {
    // Comes before the requests, so that the computer is already in this state when they arrive.
    // The requests are then made in the order given, and the store starts after them.
    await order('answerElsewhere', { device: computer })
    for (const request of requests) await order('ask', { device: computer, ...request })
    const store = new AttentionInboxStore(new AppAttentionAdapter(ctl, new CloudHosts(ctl), async () => true))
    store.start()
    // The store is created once per opening and shared by each drawing, so an opened request
    // survives a redraw.
    return (close) => <InboxSheet store={store} close={close} />
  }

/**
 * The label is also the question's text, with ？ added: 哪天 becomes 哪天？. A step such as /哪天/ can
 * thus find it. `more` is spread last, so it can replace the empty options or add fields such as
 * `secret`.
 */
const question = (label: string, more: object = {}): Request => ({
  kind: 'question',
  label,
  request: { question: `${label}？`, options: [], allowFreeText: true, ...more },
})

const deploy: Request = { kind: 'permission', label: '官网', request: { title: '发布官网' } }
const call = { calleeName: '陈师傅', number: '13800138000', opening: '想约周六', task: '约修空调' }
const option = (value: string) => ({ value, label: value })

/**
 * Carries two plain options as well as the details of the call. The tests press 拨打 or 修改 and thus
 * go through the form for calls, not through buttons labelled with the options.
 */
const phoning = question('电话', {
  options: [option('call'), option('cancel')],
  outboundCall: { calls: [call] },
})

/** Computers take commands, which are refused in the tests of the inbox. */
const answered = { also: /^打开原会话/, isTold: false }

/**
 * Both forms for a call open the same request: one agrees to it, the other changes it first by
 * writing a wish.
 */
export const assistantForms: Record<string, Form> = {
  'leave for an assistant': { ...answered, open: inbox(deploy), steps: [/官网/], press: '允许一次' },
  'an answer for an assistant': {
    ...answered,
    open: inbox(question('哪天')),
    steps: [/哪天/, ['补充回答', '周六']],
    press: '提交回答',
  },
  'a choice for an assistant': {
    ...answered,
    open: inbox(question('哪天', { options: [option('周六'), option('周日')] })),
    steps: [/哪天/],
    press: '周六',
  },
  'a password for an assistant': {
    ...answered,
    open: inbox(question('密码', { secret: true })),
    steps: [/密码/, ['私密输入', 'heron']],
    press: '提交',
  },
  'a call for an assistant': {
    ...answered,
    open: inbox(phoning),
    steps: [/电话/],
    press: '拨打',
  },
  'a message to an assistant': {
    open: withSendButton(assistants),
    steps: [['发消息给 Pemberlo', '好的']],
    press: '发送',
    also: /./,
    isTold: false,
  },
  'a message to a model': {
    open: hostedChats,
    steps: ['新聊天', ['输入消息', '好的']],
    press: '发送',
    also: /./,
    isTold: false,
  },
  'a program that is to stop': {
    // The work is created while drawing and needs no preparation or consent. The scope `all` is
    // set from the start, so the program to be stopped needn't be looked for by a further step.
    open:
      ({ ctl }) =>
      (close) => (
        <WorkSheet
          work={new AssistantWork(ctl, { host: computer, sessionId: 'workspace-main', world: 'workspace' })}
          initialScope="all"
          close={close}
        />
      ),
    press: '停止',
    also: /./,
    isTold: false,
  },
  'another wish for a call': {
    ...answered,
    open: inbox(phoning),
    steps: [/电话/, '修改', [/^想怎么改/, '周日']],
    press: '发给助理',
  },
}

/**
 * `steps` go straight to the second thing, while `detour` passes through another first and leaves
 * something half written there. Both end at the same place, so what is shown can be compared. For
 * questions, the detour opens 哪天, writes 半句, goes back to the list and then opens 几点, where 半句
 * must not turn up.
 */
export const assistantNextThings: Record<string, NextThing> = {
  'another conversation about code': {
    open: codeSessions,
    steps: [/^notes-app/, /没有网络也能保存笔记/],
    detour: [/^notes-app/, /修复笔记搜索/, ['发消息给 Pemberlo', '半句'], '返回', /没有网络也能保存笔记/],
  },
  'another assistant': {
    open: assistants,
    steps: [/切换助理/, /ThinkPad/],
    detour: [
      ['发消息给 Pemberlo', '/s'],
      /切换助理/,
      /ThinkPad/,
      /切换助理/,
      /Studio/,
      /切换助理/,
      /ThinkPad/,
    ],
  },
  'another question of an assistant': {
    open: inbox(question('哪天'), question('几点')),
    steps: [/几点/],
    detour: [/哪天/, ['补充回答', '半句'], '返回列表', /几点/],
  },
  'another chat with a model': {
    open: hostedChats,
    steps: ['对话列表', /^灯笼/],
    detour: ['对话列表', /^帐篷/, [/输入消息/, '半句'], '对话列表', /^灯笼/],
  },
}

/**
 * No steps are needed, as both screens have their text field in view once they are open.
 */
export const assistantComposers: Record<string, Composer> = {
  'a conversation with an assistant': { open: assistants, steps: [], field: '发消息给 Pemberlo' },
  'a chat with a model': { open: hostedChats, steps: [], field: '输入消息' },
}
