/*
 * Shows the people components on one page, with data from the given controller and made-up people
 * beside it. Gallery lays out the faces, the buttons, the word samples and a long contact list.
 * Each button opens a layer by name through useOver, and Opened hands that name to Over, which
 * picks the component to draw. The cast and the generated staff are module constants, so the lists
 * and the pickers show the same people.
 */
import { type ReactNode, useRef, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { alphabetIndexFor, groupByIndexKey } from '#shared/names/alphabetIndex.ts'
import { AlphabetIndexBar } from '#ui/alphabet/AlphabetIndexBar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { TextChipSelector } from '#ui/selection/TextChipSelector.tsx'
import { BlockedUsersPage } from '../contacts/BlockedUsersPage.tsx'
import { PersonBadge } from '../contacts/PersonBadge.tsx'
import {
  useContactNameResolver,
  useContacts,
  useOrgDirectory,
  usePersonMarks,
} from '../contacts/useContacts.ts'
import { AgentAvatar, AssistantAvatar } from '../faces/colleagues/AgentAvatar.tsx'
import { AvatarCropper } from '../faces/cropper/AvatarCropper.tsx'
import { GroupAvatar } from '../faces/groups/GroupAvatar.tsx'
import { ImAvatar } from '../faces/ImAvatar.tsx'
import { GroupMemberPickerPage } from '../picker/GroupMemberPickerPage.tsx'
import { MentionPickerSheet } from '../picker/MentionPickerSheet.tsx'
import { ReportSheet } from '../reports/ReportSheet.tsx'
import { useColleagues } from '../roster/useColleagues.ts'
import { ListHead, PersonRow } from '../rows/PersonRow.tsx'
import styles from './Gallery.module.css'
import { samplePicture } from './samplePicture.ts'
import { Words } from './Words.tsx'

/**
 * Accounts used for the single faces, the group faces, the mention list and the friends in the
 * picker.
 */
const cast = ['demo', 'lin', 'chen', 'yuan', 'emma', 'zhou', 'ming', 'nobody', 'someone']

/**
 * Each name needs a button in Gallery and a branch in Over; one without a branch ends up at the
 * chat details, which Over draws last.
 */
type Open = 'blocked' | 'chips' | 'crop' | 'detail' | 'mention' | 'pick' | 'report'

/** Faces, lists and pickers of people: open /src/people/gallery/ under `npm run dev`, with ?theme=dark and ?lang=en. */
export function Gallery({ ctl }: { ctl: MultiNodeController }) {
  const over = useOver<Open>()
  // Typing the name as Open lets the compiler reject a button for a layer that doesn't exist.
  const show = (name: Open, label: string) => <Button onClick={() => over.open(name)}>{label}</Button>
  return (
    <>
      <main className={styles.page}>
        <Part name="脸">
          <Faces ctl={ctl} />
        </Part>
        <Part name="打开">
          {show('mention', '提醒谁')}
          {show('pick', '选人')}
          {show('report', '举报')}
          {show('blocked', '黑名单')}
          {show('crop', '裁剪')}
          {show('chips', '大爆炸')}
          {show('detail', '聊天信息')}
        </Part>
        <Words />
        <People ctl={ctl} />
      </main>
      <Opened over={over}>{(open, close) => <Over ctl={ctl} open={open} close={close} />}</Opened>
    </>
  )
}

/**
 * The label gives the section an accessible name, which makes it a region of its own for screen
 * readers.
 */
const Part = ({ name, children }: { name: string; children: ReactNode }) => (
  <section aria-label={name}>
    <h2 className={styles.name}>{name}</h2>
    <div className={styles.flow}>{children}</div>
  </section>
)

function Faces({ ctl }: { ctl: MultiNodeController }) {
  const { displayNameOf } = useContactNameResolver(ctl)
  const { rows } = useColleagues(ctl)
  const faces = cast.map((account) => ({ account, name: displayNameOf(account) }))
  // Has the shape groupFacesOf gives an AI colleague: the agent prefix lets the emoji stand in
  // place of a letter, and the tone makes the colour go by the name. It comes first in every group
  // below, so the group of one shows it alone.
  const mia = { account: 'agent:mia', name: '小满', avatar: '🌾', tone: '小满' }
  return (
    <>
      {cast.slice(0, 8).map((name) => (
        <ImAvatar key={name} ctl={ctl} username={name} name={displayNameOf(name)} />
      ))}
      <ImAvatar ctl={ctl} username="wiki" name="Wiki" bot />
      {rows.map(({ avatar, id, name }) => (
        <AgentAvatar key={id} name={name} avatar={avatar} />
      ))}
      <AssistantAvatar name="Mac" avatar={undefined} />
      {[1, 2, 3, 4, 5, 7, 9].map((count) => (
        <GroupAvatar key={count} ctl={ctl} conv={`g:${count}`} faces={[mia, ...faces].slice(0, count)} />
      ))}
    </>
  )
}

/**
 * Puts friends and a long staff list beside an alphabet bar. Members of the real organisations are
 * joined with the generated people and grouped by the index key of their names; those keys become
 * both the headings and the letters the bar is told are present.
 */
function People({ ctl }: { ctl: MultiNodeController }) {
  const { friends } = useContacts(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  const markOf = usePersonMarks(ctl)
  const list = useRef<HTMLDivElement>(null)
  // Fixed to Chinese, whatever language the page is shown in, as the generated names are Chinese.
  const index = alphabetIndexFor('zh')
  const members = orgs.flatMap((org) => org.members ?? [])
  const groups = groupByIndexKey([...members, ...manyPeople], ({ realName }) => realName, index)
  // The key has to match the data-key of a section in the list; for a letter without one the query
  // finds nothing and the list stays where it is.
  const jump = (key: string) => list.current?.querySelector(`[data-key="${key}"]`)?.scrollIntoView()
  return (
    <div className={styles.contacts}>
      <div ref={list} className={styles.list}>
        <ListHead title="好友" count={friends.length} />
        {friends.map(({ username }) => (
          <PersonRow
            key={username}
            face={<ImAvatar ctl={ctl} username={username} name={displayNameOf(username)} size={40} />}
            name={displayNameOf(username)}
            tags={<PersonBadge mark={markOf(username)} />}
            note={username}
            onClick={() => {}}
          />
        ))}
        {groups.map(({ items, key }) => (
          <div key={key} data-key={key}>
            <ListHead title={key} />
            {items.map(({ deptName, jobTitle, realName, username }) => (
              <PersonRow
                key={username}
                face={<ImAvatar ctl={ctl} username={username} name={realName} size={40} cachedOnly />}
                name={realName}
                note={[jobTitle, deptName].filter(Boolean).join(' ')}
              />
            ))}
          </div>
        ))}
      </div>
      <div className={styles.index}>
        <AlphabetIndexBar keys={index.keys} present={new Set(groups.map(({ key }) => key))} onJump={jump} />
      </div>
    </div>
  )
}

const surnames = [...'赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦尤许何吕施张孔曹严华金魏陶姜']
const givenNames = [...'伟芳娜敏静丽强磊军洋勇艳杰娟涛明超秀霞平刚桂英远夏秋涵宇轩浩然欣怡']

/**
 * Enough rows to show how the lists cope with length. All values come from the position, so every
 * load gives the same people: at 1 the name is 钱磊娟. With 32 surnames and 33 given names the full
 * names start over after 1056 entries, so some people share a name, while usernames stay unique
 * and can serve as keys. Each of the 40 shops gets 75 people.
 */
const manyPeople = Array.from({ length: 3000 }, (_, at) => ({
  username: `staff.${at}`,
  realName: `${surnames[at % 32]}${givenNames[(at * 7) % 33]}${givenNames[(at * 13) % 33]}`,
  jobTitle: '店员',
  deptName: `${at % 40} 店`,
}))

interface OverProps {
  ctl: MultiNodeController
  open: Open
  close: Close
}

/**
 * Draws the one layer that is open. The hooks stand above the branches because React needs them in
 * the same order on every render, even for layers that don't use them.
 */
function Over({ ctl, open, close }: OverProps) {
  const [query, setQuery] = useState('')
  const { displayNameOf } = useContactNameResolver(ctl)
  const { rows } = useColleagues(ctl)
  // Kept in state, so the cropper gets the same picture again when this renders anew.
  const [picture] = useState(samplePicture)
  if (open === 'mention') {
    // One account is marked as a bot, so the list holds people, a bot and AI colleagues together.
    const humans = cast.map((username) => ({ username, ...(username === 'nobody' && { kind: 'bot' }) }))
    const agents = rows.map(({ avatar, id, name }) => ({ colleagueId: id, name, avatar }))
    return (
      <MentionPickerSheet
        ctl={ctl}
        roster={{ humans, agents }}
        me="demo"
        query={query}
        onQueryChange={setQuery}
        nameOf={displayNameOf}
        subtitleOf={({ username }) => username ?? undefined}
        onPick={close}
        onClose={close}
      />
    )
  }
  if (open === 'pick') {
    // Turns a person into a picker row; the username is the key, so it has to be unique within a
    // section. Friends come without the third argument, which leaves sub undefined both in the row
    // and in literal.
    const item = (username: string, name: string, sub?: string) => ({
      key: username,
      name,
      sub,
      names: [name],
      literal: [username, sub],
      avatar: <ImAvatar ctl={ctl} username={username} name={name} size={40} />,
    })
    // Confirming answers with the chosen keys except the first and doesn't call close itself:
    // choosing lin, chen and yuan gives chen and yuan.
    return (
      <div className={styles.over}>
        <GroupMemberPickerPage
          title="添加成员"
          confirmLabel="完成"
          sections={[
            { title: '好友', items: cast.map((username) => item(username, displayNameOf(username))) },
            {
              title: '同企业',
              items: manyPeople.map(({ deptName, realName, username }) => item(username, realName, deptName)),
            },
          ]}
          onCancel={close}
          onConfirm={async (keys) => keys.slice(1)}
        />
      </div>
    )
  }
  if (open === 'report')
    return (
      <ReportSheet ctl={ctl} target={{ kind: 'user', username: 'ming' }} subject="明明" onClose={close} />
    )
  if (open === 'blocked') {
    return (
      <div className={styles.over}>
        <BlockedUsersPage ctl={ctl} onBack={close} />
      </div>
    )
  }
  if (open === 'crop') return <AvatarCropper file={picture} onDone={close} onCancel={close} />
  if (open === 'chips') return <TextChipSelector text={longText} onCopy={close} onClose={close} />
  // Reached for detail, the one name that no branch above has taken.
  return (
    <ChatDetailPage title="聊天信息">
      <PageHeader title="聊天信息" onBack={close} />
    </ChatDetailPage>
  )
}

/**
 * Twenty paragraphs in two languages, as each copy ends with an empty line; that gives the chip
 * selector many words of both kinds.
 */
const longText =
  '结算页的草图我改了一版：按钮移到最下面，优惠券收成一行，点开再选。 Please have a look before Friday.\n\n'.repeat(
    20,
  )
