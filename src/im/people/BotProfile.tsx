/*
 * Shows the profile of a bot, in a fuller form when it is the user's own. Two sources decide that:
 * botInfo, the user's record of the bot, and the owner named in the profile. Editing needs
 * botInfo, while either one is enough to hide what is meant for strangers, such as the groups in
 * common and the SafetyCard. Changing the face goes through useFaceChange, and the other work of
 * an owner through BotManager, which opens over the page.
 */
import { useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { BotAccount } from '#people/contacts/contactRecords.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { uploadBotAvatar } from '#people/faces/avatars.ts'
import { useFaceChange } from '#people/faces/cropper/useFaceChange.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { sameAccount } from '#shared/account/names.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { BotManager } from '../bots/BotManager.tsx'
import { createdText } from '../bots/botTexts.ts'
import { useIm } from '../Im.ts'
import { CommonGroupRows, GroupsInCommon } from './GroupsInCommon.tsx'
import styles from './people.module.css'
import { type ImProfile, readCommonGroup } from './profile.ts'
import { SafetyCard } from './SafetyCard.tsx'

interface Props {
  name: string
  /** It is one of the user's own. */
  botInfo: BotAccount | undefined
  /**
   * Undefined for as long as no profile is there; each use below allows for that, and the header
   * works without it.
   */
  profile: ImProfile | undefined
  onReload: () => Promise<void>
  onClose: () => void
}

interface RecentPost {
  conv: string
  title: string
  body: string
  at: number
}

/**
 * Reads one post from unchecked data. Without a convId there would be no chat to open, so the
 * whole post is given up; other missing fields get a plain value instead, an empty text or a time
 * of 0.
 */
function readPost(value: unknown): RecentPost | undefined {
  const conv = isRecord(value) && filledText(value.convId)
  if (!conv) return undefined
  const { at, body, convTitle } = value
  return { conv, title: givenName(convTitle) ?? '', body: filledText(body) ?? '', at: finiteNumber(at) ?? 0 }
}

/** What a bot is, and for its owner where it is at work. */
export function BotProfile({ name, botInfo, profile, onReload, onClose }: Props) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  const shown = useContactNameResolver(ctl).displayNameOf(name)
  const managing = useOver()
  // Read as state and not just asked for in the effect, so that closing the manager makes the
  // effect below run again.
  const isManaging = useStore(managing, ({ now }) => now !== undefined)
  // Remembers that botInfo was there once. Only this tells a bot that was deleted from somebody
  // else's bot, or from one whose record hasn't arrived yet. It is a ref because changing it
  // needn't draw anything.
  const wasOwn = useRef(false)
  // When botInfo disappears while the manager is open, the profile waits, since closing would take
  // the manager away with it. Once that closes, isManaging changes and onClose follows.
  useEffect(() => {
    if (botInfo) wasOwn.current = true
    // Of a bot that was deleted nothing is left to see.
    else if (wasOwn.current && !isManaging) onClose()
  }, [botInfo, isManaging])
  // The upload needs the bot's id, so without botInfo it settles at once with nothing. The second
  // function asks for the conversations again.
  const face = useFaceChange(
    (picture) =>
      botInfo ? uploadBotAvatar(ctl, botInfo.id, botInfo.name, picture) : Promise.resolve(undefined),
    () => void messaging.chats.refreshConversations(),
  )
  // The relay knows it while the phone has no list of the user's bots.
  const isMine =
    botInfo !== undefined || (profile?.owner !== undefined && sameAccount(profile.owner, messaging.signIn.me))
  const owner = isMine
    ? `${tr('主人')}:${tr('我')}`
    : profile?.owner
      ? `${tr('主人')}:@${profile.owner}`
      : `@${name}`
  // May be empty, and the join below then drops it together with its dot.
  const created = botInfo?.createdAt && createdText(botInfo.createdAt, tr)
  // Made once, because it stands inside a button for an own bot and bare for others.
  const avatar = <ImAvatar ctl={ctl} username={name} name={shown} size={72} bot />
  // A bot known as the user's own only from the profile gets neither OwnBotParts, which needs the
  // record, nor the parts for strangers. BotManager starts with the name of this bot.
  return (
    <>
      <header className={styles.hero}>
        {botInfo ? (
          <button type="button" className={styles.face} aria-label={tr('更换头像')} onClick={face.pick}>
            {avatar}
            <span className={styles.camera}>
              <Icon name="camera" size={14} full />
            </span>
          </button>
        ) : (
          avatar
        )}
        <div className={styles.who}>
          <h2 className={styles.name}>
            <bdi>{shown}</bdi>
            <Tag>{tr('机器人')}</Tag>
          </h2>
          <p className={styles.about}>{[owner, created].filter(Boolean).join(' · ')}</p>
        </div>
      </header>
      {botInfo && (
        <OwnBotParts bot={botInfo} onBotManage={() => managing.open(true)} onPickBotAvatar={face.pick} />
      )}
      {!isMine && profile?.commonGroups && (
        <GroupsInCommon groups={profile.commonGroups} onOpenGroup={places.openChat} />
      )}
      {profile?.blocked && <p className={styles.hint}>{tr('你已拉黑此人')}</p>}
      {!isMine && profile && !profile.self && (
        <SafetyCard profile={profile} onChanged={onReload} onGone={onClose} />
      )}
      <p className={styles.hint}>{tr('机器人只收发消息,不花积分;它 @ AI 同事一样能派活。')}</p>
      {face.cropper}
      <Opened over={managing}>
        {(_, close) => <BotManager initialMenuBot={botInfo?.name} onClose={close} />}
      </Opened>
    </>
  )
}

/**
 * The owner's part of the profile. Connecting documents, renewing the token and deleting all lead
 * into the manager through onBotManage; nothing of that is carried out here. onPickBotAvatar
 * starts the same choice of a picture as the face in the header.
 */
function OwnBotParts({
  bot,
  onBotManage,
  onPickBotAvatar,
}: {
  bot: BotAccount
  onBotManage: () => void
  onPickBotAvatar: () => void
}) {
  const tr = useTr()
  const today = useToday()
  const { places } = useIm()
  // A list that isn't there and an empty one mean different things: without an array the section
  // is left out, while an empty array shows it with a row saying that there are none yet.
  const groups = Array.isArray(bot.groups) ? readRows(bot.groups, readCommonGroup) : undefined
  const recent = Array.isArray(bot.recent) ? readRows(bot.recent, readPost) : undefined
  // One conversation can have several recent posts, so their keys join the conversation with the
  // time. A post without text is shown as (无文字), as a row needs a title.
  return (
    <>
      <div className={styles.actions}>
        <Button kind="primary" onClick={() => places.openDirectChat(bot.name)}>
          {tr('发消息')}
        </Button>
        <Button onClick={onBotManage}>{tr('连接文档')}</Button>
      </div>
      {groups && (
        <Section title={tr('它在哪些群')} note={`${groups.length} ${tr('个')}`}>
          <Card>
            {groups.length === 0 && <Row title={tr('还没进任何群')} />}
            <CommonGroupRows groups={groups} onOpenGroup={places.openChat} />
          </Card>
        </Section>
      )}
      {recent && (
        <Section title={tr('最近发的')}>
          <Card>
            {recent.length === 0 && <Row title={tr('还没发过消息')} />}
            {recent.map(({ at, body, conv, title }) => (
              <Row
                key={`${conv} ${at}`}
                title={body || tr('(无文字)')}
                note={`${title} · ${formatChatTime(at, false, today)}`}
                onClick={() => places.openChat(conv)}
              />
            ))}
          </Card>
        </Section>
      )}
      <Section title={tr('主人才能看到')}>
        <Card>
          <Row icon="camera" title={tr('更换头像')} leads="nowhere" onClick={onPickBotAvatar} />
          <Row icon="refresh" title={tr('轮换 Token(旧的立即失效)')} onClick={onBotManage} />
          <Row danger icon="trash" title={tr('删除机器人')} onClick={onBotManage} />
        </Card>
      </Section>
    </>
  )
}
