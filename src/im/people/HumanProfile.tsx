/*
 * Shows the profile of a person, with what the user can do: write, set a remark, ask for
 * friendship, share the contact. The profile comes from the parent and may be missing at first, so
 * the header is drawn from the account alone and the rest follows when it arrives. After a request
 * for friendship the parent reloads the profile, and Outcome compares the answer with the new
 * state. Facts and useAbout turn the same profile into sections and into the line under the name.
 */
import { useState } from 'react'
import { ShareContactSheet } from '#forward/chat/ShareContactSheet.tsx'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { profileRelation } from '#shared/im/contacts.ts'
import { pickOrgEntry } from '#shared/office/orgDirectory.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Skeleton } from '#ui/kit/Skeleton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { RemarkSheet } from '../home/contacts/RemarkSheet.tsx'
import { useIm } from '../Im.ts'
import { PersonCover, PersonMoments } from '../moments/PersonMoments.tsx'
import { GroupsInCommon } from './GroupsInCommon.tsx'
import styles from './people.module.css'
import { type Friendship, friendStateText, type ImProfile, type ProfileOrg } from './profile.ts'
import { SafetyCard } from './SafetyCard.tsx'

interface Props {
  username: string
  profile: ImProfile | undefined
  /**
   * An empty text means no error. While there is neither an error nor a profile, grey bars hold
   * the place.
   */
  error: string
  onReload: () => Promise<void>
  onClose: () => void
}

/**
 * Keyed by what profileRelation returns. Where it returns nothing, the tag just says 人类.
 */
const relations = { internal: '人类 · 内部', external: '人类 · 外部' }

/** Who somebody is, and what the user can do with them. */
export function HumanProfile({ username, profile, error, onReload, onClose }: Props) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  const { orgs } = useOrgDirectory(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  const renaming = useOver()
  const sharing = useOver()
  // The answer to the last request made here. Undefined before the first one and again while a new
  // one is under way.
  const [asked, setAsked] = useState<{ accepted: boolean } | { error: string }>()
  const [isAdding, setIsAdding] = useState(false)
  const shown = displayNameOf(username)
  // A displayed name equal to the account is taken to mean that no better one is known. For the
  // account abc with the nickname Bee and no remark this gives Bee; with neither, abc remains.
  const name = shown === username ? profile?.remark || profile?.nickname || username : shown
  const relation = profileRelation(profile, orgs.length > 0)
  // False also while there is no profile, so that writing and the remark don't appear before it is
  // clear that this isn't the user.
  const isOther = profile !== undefined && !profile.self
  const add = async () => {
    setIsAdding(true)
    // Takes away the answer to an earlier request, so it can't be read as that of the new one.
    setAsked(undefined)
    const outcome = await messaging.friends.requestFriendship(username)
    // The reload comes before the answer is stored, because Outcome checks the answer against the
    // friendship in the profile. The other way round it would judge by the old state until the
    // reload is done.
    await onReload()
    setAsked(outcome)
    setIsAdding(false)
  }
  // useAbout is a hook called inside the markup, which works because that line is drawn on each
  // render; it mustn't move under a condition. Both the button and the row for the remark open the
  // same RemarkSheet.
  return (
    <>
      <PersonCover username={username} />
      <header className={styles.hero}>
        <ImAvatar ctl={ctl} username={username} name={name} size={72} />
        <div className={styles.who}>
          <h2 className={styles.name}>
            <bdi>{name}</bdi>
            {profile?.self && <span>({tr('我')})</span>}
            {profile && !profile.self && <Tag>{tr(relation ? relations[relation] : '人类')}</Tag>}
          </h2>
          <p className={styles.about}>{useAbout(username, name, profile)}</p>
        </div>
      </header>
      {error && <Notice tone="danger">{error}</Notice>}
      {!profile && !error && (
        <>
          <Skeleton width="70%" height={22} />
          <Skeleton width="45%" height={22} />
        </>
      )}
      {profile && (
        <div className={styles.actions}>
          {isOther && (
            <>
              <Button kind="primary" onClick={() => places.openDirectChat(username)}>
                {tr('发消息')}
              </Button>
              <Button onClick={() => renaming.open(true)}>{tr('备注')}</Button>
            </>
          )}
          {profile.friendship === 'none' && (
            <Button busy={isAdding} onClick={() => void add()}>
              {tr(isAdding ? '正在添加…' : '加好友')}
            </Button>
          )}
          <Button onClick={() => sharing.open(true)}>{tr('分享名片')}</Button>
        </div>
      )}
      {asked && <Outcome asked={asked} friendship={profile?.friendship} />}
      {profile && <Facts profile={profile} username={username} />}
      {isOther && (
        <>
          <Section title={tr('我的备注')}>
            <Card>
              <Row
                title={tr('备注名')}
                value={profile.remark || tr('未设置')}
                short
                onClick={() => renaming.open(true)}
              />
            </Card>
          </Section>
          {profile.commonGroups && (
            <GroupsInCommon groups={profile.commonGroups} onOpenGroup={places.openChat} />
          )}
          {profile.blocked && <p className={styles.hint}>{tr('你已拉黑此人')}</p>}
          <SafetyCard profile={profile} onChanged={onReload} onGone={onClose} />
        </>
      )}
      <Opened over={renaming}>{(_, close) => <RemarkSheet username={username} close={close} />}</Opened>
      <Opened over={sharing}>
        {(_, close) => <ShareContactSheet ctl={ctl} username={username} onClose={close} />}
      </Opened>
    </>
  )
}

interface OutcomeProps {
  asked: { accepted: boolean } | { error: string }
  friendship: Friendship | undefined
}

/** What has become of a request for friendship, for as long as that is true. */
function Outcome({ asked, friendship }: OutcomeProps) {
  const tr = useTr()
  // A failure is worth telling only while the two are still strangers. Once friendship is anything
  // but none, the message would contradict the profile, so it goes.
  if ('error' in asked)
    return friendship === 'none' && <Notice tone="danger">{asked.error || tr('操作失败')}</Notice>
  // From here on the friendship in the profile decides. If it becomes accepted later, the notice
  // changes from the sent request to 已互为好友 without a new one.
  if (friendship === 'accepted') return <Notice>{tr('已互为好友')}</Notice>
  return friendship === 'pending-out' && <Notice>{tr('申请已发送,等对方同意')}</Notice>
}

/** Where somebody works, else how they are called elsewhere. */
function useAbout(username: string, name: string, profile: ImProfile | undefined) {
  const tr = useTr()
  const { orgs } = useOrgDirectory(useIm().ctl)
  // Chooses one entry for the line even if the profile lists several organizations; Facts shows
  // them all.
  const place = profile && pickOrgEntry(profile.orgs, orgs, username)
  // Missing parts fall out together with their dots: without a department only the organization
  // and the job title are joined.
  if (place) return [place.orgName, place.department, place.jobTitle].filter(Boolean).join(' · ')
  const { nickname, remark } = profile ?? {}
  return [
    `@${username}`,
    nickname && nickname !== name && `${tr('昵称')}:${nickname}`,
    remark && `${tr('备注')}:${remark}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

function Facts({ profile, username }: { profile: ImProfile; username: string }) {
  const tr = useTr()
  const { bio, friendship, gender, orgs, region, self } = profile
  // Without a value this returns the empty value itself and no row. The key is needed because
  // `about` is drawn as an array.
  const fact = (title: string, value: string | undefined) =>
    value && <Row key={title} title={tr(title)} value={value} short />
  // Kept as an array so that the section can be left out when no fact has a value. It has three
  // entries in any case, so its length wouldn't tell.
  const about = [
    fact('性别', gender && tr(gender === 'male' ? '男' : '女')),
    fact('地区', region),
    fact('签名', bio),
  ]
  // One card for each organization, keyed by it. The account is the same in all of them and keeps
  // a card from being empty when the other facts are missing.
  const place = ({ department, jobTitle, org, orgName, realName }: ProfileOrg) => (
    <Card key={org}>
      {fact('企业', orgName)}
      {fact('姓名', realName)}
      {fact('部门', department)}
      {fact('岗位', jobTitle)}
      {fact('用户名', `@${username}`)}
    </Card>
  )
  // Without organizations the state of the friendship takes their place, and the note depends on
  // whose profile it is: the user's own says that they have joined none, another's that the two
  // share none.
  return (
    <>
      {about.some(Boolean) && (
        <Section title={tr('资料')}>
          <Card>{about}</Card>
        </Section>
      )}
      <PersonMoments username={username} />
      {orgs.length > 0 ? (
        <Section title={tr('企业信息')} note={tr('同一企业可见')}>
          <div className={styles.cards}>{orgs.map(place)}</div>
        </Section>
      ) : (
        <Section title={tr('关系')}>
          <Card>
            <Row title={tr('好友')} value={tr(friendStateText[friendship])} short />
            <Row
              title={tr('企业资料')}
              note={tr(self ? '你还没有加入任何企业' : '不在同一个企业,看不到对方的企业资料')}
            />
          </Card>
        </Section>
      )}
    </>
  )
}
