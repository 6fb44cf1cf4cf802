/*
 * Shows screens while the line is down, and checks that each tells of its trouble and recovers
 * without another step by the user. An entry of screens is opened while the line still works, so
 * that open can prepare what it needs; only then does the outage begin, and the screen is drawn
 * and led through its steps. line is shared by all the tests, so its state has to be put back
 * after each outage.
 */
import type { ReactNode } from 'react'
import { afterAll, expect, test } from 'vitest'
import { ReferralPage } from '#account/credits/referral/ReferralPage.tsx'
import { RechargePage } from '#account/credits/topUp/RechargePage.tsx'
import { UsageStatsPage } from '#account/credits/usage/UsageStatsPage.tsx'
import { ArchivedAssistantSession } from '#agent/main/ArchivedAssistantSession.tsx'
import { HostSessionList } from '#agent/sessions/HostSessionList.tsx'
import { sessionPanels } from '#agent/sessions/SessionPanel.ts'
import { SkillsOfColleague } from '#colleagues/editor/SkillsOfColleague.tsx'
import { HandoverRecipientPicker } from '#colleagues/moving/HandoverRecipientPicker.tsx'
import { ForwardMessagesSheet } from '#forward/chat/ForwardMessagesSheet.tsx'
import { AssistantModelSettings } from '#hosts/assistants/AssistantModelSettings.tsx'
import { FileBrowserPage } from '#hosts/folders/FileBrowserPage.tsx'
import { AssistantSettingsPage } from '#hosts/settings/AssistantSettingsPage.tsx'
import { SkillsManager } from '#hosts/skills/SkillsManager.tsx'
import { ChatHits } from '#im/home/search/ChatHits.tsx'
import { MobileIM } from '#im/MobileIM.tsx'
import { PreferencesPage } from '#me/settings/PreferencesPage.tsx'
import { rosterFor } from '#people/roster/Roster.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { bringLineBack } from '#ui/testLineBack.ts'
import { looks, type Step, take } from './testControls.ts'
import { chats, nothing, type Opens } from './testRooms.tsx'
import type { Here } from './testScreenPhone.ts'
import { here, line, show } from './testShow.tsx'

interface Screen {
  open: Opens
  /**
   * Taken during the outage, so they can only use what is there without the line.
   */
  steps?: readonly Step[]
  /** What stands there while nothing can be read. */
  trouble: string
}

const computer = 'pc-studio'
/**
 * What the screens say that wait for an answer from the computer itself.
 */
const silent = '电脑端无响应'
const leading = { onBack: nothing, onOpen: nothing, over: undefined }

/**
 * For screens that need nothing prepared: it makes an Opens out of a plain drawing, which gets ctl
 * when the screen is opened and close when it is shown.
 */
const draws =
  (draw: (ctl: Here['ctl'], close: Close) => ReactNode): Opens =>
  ({ ctl }) =>
  (close) =>
    draw(ctl, close)

const screens: Record<string, Screen> = {
  'the store of skills': {
    open: draws((ctl) => <SkillsManager ctl={ctl} world="code" onBack={nothing} />),
    steps: [/^商店/],
    trouble: '技能加载失败',
  },
  'what an assistant remembers': {
    open: draws((ctl) => (
      <AssistantSettingsPage ctl={ctl} host={computer} onBack={nothing} onSkills={nothing} />
    )),
    trouble: '还不支持远程管理记忆',
  },
  'the model of an assistant': {
    open: draws((ctl) => <AssistantModelSettings ctl={ctl} device={computer} isOnline />),
    trouble: silent,
  },
  'an earlier conversation': {
    open: draws((ctl) => (
      <ArchivedAssistantSession ctl={ctl} host={computer} id="workspace-main" onBack={nothing} />
    )),
    trouble: silent,
  },
  'the conversations of a computer': {
    open: draws((ctl) => {
      // The list wants the whole host and not just its id, so pc-studio has to be among the hosts
      // of ctl by the time this is drawn.
      const host = ctl.hosts.find(({ device }) => device === computer)!
      const panels = sessionPanels()
      return <HostSessionList ctl={ctl} host={host} panels={panels} onPromoted={nothing} onBack={nothing} />
    }),
    trouble: silent,
  },
  'folders of a computer': {
    open: draws((ctl, close) => (
      <FileBrowserPage ctl={ctl} computerId={computer} defaultCwd="" onCancel={close} />
    )),
    trouble: silent,
  },
  'what a colleague can do': {
    async open({ ctl }) {
      const roster = rosterFor(ctl)
      // The roster is read here, before the outage, because the screen needs the ids of a
      // colleague that exists. During the outage there might be no first row to take.
      await roster.refreshColleagueList()
      const { hostId, id } = roster.snapshot().rows[0]!
      return () => <SkillsOfColleague ctl={ctl} host={hostId} colleagueId={id} isThere />
    },
    trouble: silent,
  },
  'those who can take over a colleague': {
    open: draws((ctl, close) => <HandoverRecipientPicker ctl={ctl} onPick={nothing} onClose={close} />),
    trouble: '网络错误',
  },
  'those to whom something can be passed on': {
    open: draws((ctl, close) => <ForwardMessagesSheet ctl={ctl} conv="" messages={[]} onClose={close} />),
    trouble: '没读全',
  },
  'what is found in all chats': {
    open: draws((ctl) => <MobileIM ctl={ctl} wide={false} />),
    steps: [['搜索', '你好']],
    trouble: '暂时搜不到',
  },
  'what is found in one chat': {
    async open(here) {
      // The group is made while the line still works, as the search needs its conv.
      const { conv = '' } = await here.order('group', { title: '徒步', members: ['lin'] })
      return chats(() => <ChatHits conv={conv} query="你好" />)(here)
    },
    trouble: '暂时搜不到',
  },
  'voices that read aloud': {
    open: draws((ctl) => <PreferencesPage ctl={ctl} {...leading} />),
    steps: [/^朗读音色/],
    trouble: '音色目录拉取失败',
  },
  'what was spent': {
    open: draws((ctl) => <UsageStatsPage ctl={ctl} {...leading} />),
    trouble: '暂时读不到用量',
  },
  'credits to buy': {
    open: draws((ctl) => <RechargePage ctl={ctl} {...leading} />),
    trouble: '暂时无法完成购买',
  },
  'the link for friends': {
    open: draws((ctl) => <ReferralPage ctl={ctl} onBack={nothing} />),
    trouble: '加载中…',
  },
}

afterAll(() => {
  // A test that fails during its outage never gets to the line that ends it.
  line.isDown = false
})

test.each(Object.entries(screens))(
  '%s can’t be read during an outage, and comes by itself after it',
  async (_, { open, steps = [], trouble }) => {
    line.letGo()
    const draw = await open(here)
    // After open, which may need the line, and before show, so that the first reading of the
    // screen already fails.
    line.isDown = true
    const { unmount } = await show(draw)
    await take(steps)
    await expect.poll(() => looks().join()).toContain(trouble)
    // Lets what was asked during the outage come to its end, so that the recovery has to come from
    // a new attempt and not from a late answer.
    await line.rests()
    line.isDown = false
    // The outage has to be over before this, or the new attempts would fail like the first ones.
    bringLineBack()
    await expect.poll(() => looks().join()).not.toContain(trouble)
    // It may only have made room for a spinner.
    await line.rests()
    // The poll above is content with one moment without the trouble; this makes sure that it has
    // not returned.
    expect(looks().join()).not.toContain(trouble)
    await unmount()
  },
)
