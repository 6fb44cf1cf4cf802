/*
 * Shows the sheet of one AI colleague or bot of the open group, from a card store chosen by
 * conversation and colleague id. Until the card is there, a preview is pieced together from the
 * group's agents and the bot runtimes already held. With the card come the owner, model and
 * persona, and for the owner also the settings. Changes to a bot's model end in a refresh of the
 * card; mention grants are written through the store by the member's row key.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AgentAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Status } from '#ui/kit/Dot.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { BotModelSheet } from '../../bots/BotModelSheet.tsx'
import { botEngineLabel, botModelLabel, isBotOnline } from '../../bots/botTexts.ts'
import type { BotRuntime } from '../../data/live/BotRuntimes.ts'
import {
  type AgentGroupCard,
  type CardIntro,
  type CardMember,
  memberRowKey,
} from '../../data/live/cards/agentGroupCard.ts'
import type { ColleagueCard } from '../../data/live/cards/ColleagueCards.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import { useAgentDistinction } from '../group/useAgentNotes.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import styles from './ColleagueGroupSheet.module.css'
import { ColleagueSettings, Waiting } from './ColleagueSettings.tsx'
import { MentionGrantDialog } from './MentionGrantDialog.tsx'
import { MentionRoster } from './MentionRoster.tsx'
import { MentionRosterRow } from './MentionRosterRow.tsx'

const faceSize = 56

/** An AI colleague or a bot, as the open group has it; its owner decides here what it does for whom. */
export function ColleagueGroupSheet({ layer: { colleagueId }, onClose }: LayerProps<'colleague'>) {
  const tr = useTr()
  const { messaging } = useIm()
  const store = messaging.colleagueCards.of(useConv(), colleagueId)
  const { card, error } = useStore(store)
  // The prefix tells a bot before the card has come; the card's kind settles it for ids without
  // the prefix, so the title can change once the card arrives.
  const isBot = colleagueId.startsWith('bot:') || card?.intro.kind === 'bot'
  // The error is tested apart from the card: it can stand above a card or a preview, with a button
  // to try again. The skeleton shows only while there is neither card nor error. The key makes
  // another colleague start with fresh state, so a dialog opened for one can't carry over to the
  // next.
  return (
    <Sheet title={tr(isBot ? '机器人' : 'AI同事')} close={onClose}>
      <div className={styles.sheet}>
        {error && (
          <div role="alert" className={styles.failure}>
            <span>{error}</span>
            <Button size="small" onClick={() => void store.refresh()}>
              {tr('重试')}
            </Button>
          </div>
        )}
        {card ? (
          <KnownColleague key={colleagueId} card={card} isBot={isBot} store={store} />
        ) : (
          <Preview colleagueId={colleagueId} isBot={isBot} />
        )}
        {!card && !error && <Waiting />}
      </div>
    </Sheet>
  )
}

/**
 * Just the three fields that card, group agent and bot runtime can all supply, so that preview and
 * full card share one heading.
 */
interface IdentityProps {
  intro: Pick<CardIntro, 'avatar' | 'name' | 'title'>
  colleagueId: string
  isBot: boolean
  children?: ReactNode
}

function Identity({ children, colleagueId, intro, isBot }: IdentityProps) {
  const { ctl } = useIm()
  // Hooks can't be skipped, so a bot passes undefined instead of its id; its face is drawn from
  // its name. For a colleague the avatar of the intro comes first, and an empty one gives way to
  // the known one.
  const known = useColleagueAvatar(isBot ? undefined : colleagueId)
  const { avatar, name, title } = intro
  return (
    <div className={styles.identity}>
      {isBot ? (
        <ImAvatar ctl={ctl} username={name} name={name} size={faceSize} bot />
      ) : (
        <AgentAvatar name={name} avatar={avatar || known} size={faceSize} />
      )}
      <div className={styles.words}>
        <h3>{name}</h3>
        {title && <p>{title}</p>}
        {children}
      </div>
    </div>
  )
}

/** What the phone knows until the card is there. */
function Preview({ colleagueId, isBot }: { colleagueId: string; isBot: boolean }) {
  const tr = useTr()
  const { botRuntimes, groups } = useIm().messaging
  const agents = useStore(groups.of(useConv()), ({ info }) => info?.agents)
  const { runtimes } = useStore(botRuntimes)
  const agent = agents?.find((one) => one.colleagueId === colleagueId)
  // Runtimes carry the bare id: botId "b1" belongs to colleagueId "bot:b1".
  const bot = runtimes.find(({ botId }) => `bot:${botId}` === colleagueId)
  // The group's own entry wins over the runtime. The empty avatar does no harm, because an id that
  // matches here has the bot prefix and Identity then doesn't read the avatar.
  const intro = agent ?? (bot && { avatar: '', name: bot.botName, title: tr('机器人') })
  // If neither source knows the colleague, nothing is drawn, and the sheet shows its skeleton or
  // error alone.
  return intro && <Identity colleagueId={colleagueId} intro={intro} isBot={isBot} />
}

interface KnownProps {
  card: AgentGroupCard
  isBot: boolean
  store: ColleagueCard
}

/**
 * Lays out the loaded card by whose colleague it is. The owner gets the conversation settings if a
 * host is known, and the model row if there is a bot runtime; others get a note that the owner
 * decides. The roster depends only on whether the card brings members. The settings are keyed by
 * host and session, so a new session starts them afresh rather than keeping a picker open for the
 * old one.
 */
function KnownColleague({ card: { intro, members, mine }, isBot, store }: KnownProps) {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const { botRuntime, hostId, hostName, model, name, owner, persona, sessionId } = intro
  // Of the user's own computers the phone knows more than the card.
  const own = useController(ctl, ({ hosts }) => hosts).find(({ device }) => mine && device === hostId)
  // A known "false" has to win, hence ?? and not ||: if the user's own computer is offline here
  // while the card still says online, the sheet says offline. For someone else's colleague no host
  // matches and the card decides.
  const isOnline = own?.online ?? intro.hostOnline
  return (
    <>
      <Identity colleagueId={store.colleagueId} intro={intro} isBot={isBot}>
        <p>
          <Status on={isOnline}>
            {[tr(isOnline ? '在线' : '电脑不在线'), hostName].filter(Boolean).join(' · ')}
          </Status>
        </p>
      </Identity>
      <p className={styles.facts}>
        {owner && (
          <span>
            {tr('主人')}: {displayNameOf(owner)}
          </span>
        )}
        {model && (
          <span>
            {tr('最近用')} {model}
          </span>
        )}
      </p>
      {persona && <p className={styles.persona}>{persona}</p>}
      {mine && hostId && (
        <ColleagueSettings
          key={`${hostId} ${sessionId}`}
          conv={store.conv}
          host={hostId}
          name={name}
          sessionId={sessionId}
        />
      )}
      {mine && botRuntime && <BotModel known={botRuntime} onChanged={store.refresh} />}
      {members && <Members members={members} isBot={isBot} store={store} />}
      {!mine && (
        <p className={styles.note}>
          {tr(isBot ? '要不要让它帮忙，由它的主人决定。' : '要不要让她帮忙,由她的主人决定。')}
        </p>
      )}
    </>
  )
}

/**
 * Lets the owner of a bot change its model. The card's refresh is handed in as onChanged, so the
 * card is read again when the model sheet reports an update.
 */
function BotModel({ known, onChanged }: { known: BotRuntime; onChanged: () => Promise<void> }) {
  const tr = useTr()
  const { botRuntimes } = useIm().messaging
  const choosing = useOver()
  const { runtimes } = useStore(botRuntimes)
  // The card's runtime is only a fallback; the entry in the live store is preferred, so row and
  // model sheet follow changes without a new card.
  const runtime = runtimes.find(({ botId }) => botId === known.botId) ?? known
  const { effort, engine, hostName, model, models, subscription } = runtime
  const isLive = isBotOnline(runtime)
  // Parts that don't apply are false or empty and get filtered out before joining. A plan is named
  // only while its status is "subscribed"; a label left from another status stays hidden.
  const facts = [
    botEngineLabel(engine),
    subscription?.status === 'subscribed' && subscription.planLabel,
    hostName,
    !isLive && tr('宿主机离线'),
  ]
  // The row can't be opened while the host is offline, and the last of the facts then tells why.
  return (
    <Section>
      <Card>
        <Row
          title={tr('模型与思考强度')}
          note={facts.filter(Boolean).join(' · ')}
          value={[model ? botModelLabel(model, models, tr) : tr('默认'), effort].filter(Boolean).join(' · ')}
          disabled={!isLive}
          onClick={() => choosing.open(true)}
        />
      </Card>
      <Opened over={choosing}>
        {(_, close) => <BotModelSheet runtime={runtime} onUpdated={onChanged} onClose={close} />}
      </Opened>
    </Section>
  )
}

interface MembersProps {
  members: NonNullable<AgentGroupCard['members']>
  isBot: boolean
  store: ColleagueCard
}

/**
 * Lists who may mention the colleague and opens a grant dialog for the row that is tapped. Search
 * covers a person's username and display name, but for an agent only the username, as there is no
 * contact to look up. The roster's title is replaced only for bots; otherwise no title is passed
 * at all.
 */
function Members({ isBot, members, store }: MembersProps) {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf, distinctNameOf } = useContactNameResolver(ctl)
  const agentDistinctionOf = useAgentDistinction()
  // Holds the row key and not the member, so the dialog reads policy and quota from the current
  // list on each render.
  const granting = useOver<string>()
  const nameOf = ({ agent, colleagueId, username }: CardMember) => {
    if (!agent) return distinctNameOf(username)
    const distinction = agentDistinctionOf(colleagueId)
    // An agent's username is already its readable name. The distinction tells namesakes apart:
    // "小满" with "mac" becomes "小满 (mac)", and an empty one adds nothing.
    return username + (distinction && ` (${distinction})`)
  }
  return (
    <>
      <MentionRoster
        rows={members}
        rowKey={memberRowKey}
        searchText={({ agent, username }) => `${username} ${agent ? '' : displayNameOf(username)}`}
        renderRow={(member) => (
          <MentionRosterRow member={member} onOpen={() => granting.open(memberRowKey(member))} />
        )}
        {...(isBot && { title: tr('谁可以 @ 它') })}
      />
      <p className={styles.note}>{tr('只有你能改这一屏。次数用完会回到「每次问」。')}</p>
      <Opened over={granting}>
        {(key, close) => {
          // The member can leave the list while its dialog is open; then nothing is found and
          // nothing is drawn.
          const member = members.find((member) => memberRowKey(member) === key)
          return (
            member && (
              <MentionGrantDialog
                name={nameOf(member)}
                policy={member.policy}
                quota={member.quota}
                onChange={(grant) => void store.setMemberGrant(key, grant)}
                onClose={close}
              />
            )
          )
        }}
      </Opened>
    </>
  )
}
