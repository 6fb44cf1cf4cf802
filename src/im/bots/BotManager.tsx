/*
 * Lists the signed-in account's bots in a sheet and lets the user create one, replace its token or
 * delete it. Requests and their results live in the OwnBots store; the components here call its
 * methods and draw its snapshot, so the main sheet can show the outcome of something started in a
 * menu that has since closed. A new token reaches the user as a card above the list and stays
 * until it is dismissed, the bot is deleted or the store's subscription ends. Creating and
 * replacing tokens share one busy flag in the store, while a deletion runs outside it.
 */
import { useEffect, useRef, useState } from 'react'
import { Form } from '#account/login/Form.tsx'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { copyAndToast } from '#ui/layers/toast.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'
import styles from './bots.module.css'
import { botEngineLabel, botStateText, createdText } from './botTexts.ts'
import { AgentGuideSheet, BotConnectionGuideSheet } from './guides/GuideSheets.tsx'
import { type OwnBot, type OwnBots, ownBotsFor } from './OwnBots.ts'
import { StateDot } from './StateDot.tsx'

/**
 * Neither the create sheet nor OwnBots.create checks the length again, so the limit rests on the
 * text field alone.
 */
const longestName = 24

interface Props {
  /** The bot whose menu opens with the sheet. */
  initialMenuBot?: string
  onClose: Close
}

/** The user's bots: accounts that programs drive. */
export function BotManager({ initialMenuBot, onClose }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  // The initializer keeps one store for as long as the sheet is mounted, so the effects and the
  // nested sheets work with the same state.
  const [own] = useState(() => ownBotsFor(ctl))
  const confirm = useConfirm()
  const { bots, cards, error, isBusy, loadError, rotating } = useStore(own)
  const menu = useOver<OwnBot>()
  const creating = useOver()
  const guide = useOver()
  const agentGuide = useOver<{ name: string; token?: string }>()
  // While the create sheet is open it shows the store's error at its own field. The notice in the
  // list is held back for that time, or the same text would stand in two places; a loadError waits
  // as well.
  const isCreating = useStore(creating, ({ now }) => now !== undefined)
  const hasOpenedMenu = useRef(false)
  // The function that start returns becomes the effect's cleanup: it stops following the news and
  // empties cards and error, so tokens that were not saved are gone once the sheet unmounts.
  useEffect(() => own.start(messaging.news), [own, messaging])
  // By its own button the sheet closes at once; nobody else takes away what can't be had again.
  useLedAwayQuestion(cards.length > 0, () =>
    confirm({ message: tr('Token 只显示这一次,还没保存就离开吗?'), confirmText: tr('离开'), danger: true }),
  )
  // The bots are among the contacts.
  useEffect(() => () => void contactsFor(ctl).loadContacts(), [ctl])
  // Before the first load bots is undefined and nothing matches, so the effect tries again with
  // each new list. Without an initialMenuBot it finds nothing, because names are strings.
  useEffect(() => {
    const wanted = bots?.find(({ name }) => name === initialMenuBot)
    if (!wanted || hasOpenedMenu.current) return
    // A reload brings a new array and runs this effect again. The mark keeps a menu that the user
    // has closed from opening anew with the next news.
    hasOpenedMenu.current = true
    menu.open(wanted)
  }, [bots, initialMenuBot, menu])
  return (
    <Sheet
      title={tr('机器人')}
      close={onClose}
      actions={
        <Button
          size="tall"
          onClick={() => {
            // The error belongs to the whole store, so a failed deletion, for instance, would
            // otherwise greet the user at the name field.
            own.dropError()
            creating.open(true)
          }}
        >
          {tr('创建机器人')}
        </Button>
      }
    >
      {(error || loadError) && !isCreating && (
        <div ref={bringIntoView} className={styles.trouble}>
          <Notice tone="danger">{error || loadError}</Notice>
        </div>
      )}
      {cards.map((card) => (
        <section key={card.token} ref={bringIntoView} className={styles.token} aria-label={card.name}>
          <h3>
            <Icon name="robot" size={18} full />
            {card.name}
          </h3>
          <p className={styles.warning}>{tr('这是它的连接 Token,只显示这一次,请立刻复制保存:')}</p>
          <code>{card.token}</code>
          <div className={styles.buttons}>
            <Button onClick={() => own.dropCard(card.name)}>{tr('我已保存')}</Button>
            <Button kind="primary" icon="copy" onClick={() => void copyAndToast(card.token)}>
              {tr('复制 Token')}
            </Button>
          </div>
          <Button kind="text" onClick={() => guide.open(true)}>
            {tr('连接文档')}
          </Button>
          <Button kind="text" onClick={() => agentGuide.open(card)}>
            {tr('给 Codex / Claude Code 用')}
          </Button>
        </section>
      ))}
      {!bots && !loadError && <p className={styles.none}>{tr('加载中…')}</p>}
      {bots?.length === 0 && cards.length === 0 && (
        <p className={styles.none}>{tr('还没有机器人。创建一个,用它的 Token 接你的通知/脚本。')}</p>
      )}
      {bots?.map((bot) => (
        <BotRow key={bot.id} bot={bot} isBusy={bot.id === rotating} onOpen={() => menu.open(bot)} />
      ))}
      <Opened over={menu}>
        {(bot, close) => (
          <BotMenu
            bot={bot}
            own={own}
            isBusy={isBusy}
            onGuide={() => {
              // The guide is opened by the list's sheet, not by the menu, so it outlives the menu
              // closed here and doesn't lie on top of it.
              close()
              guide.open(true)
            }}
            onClose={close}
          />
        )}
      </Opened>
      <Opened over={creating}>
        {(_, close) => <BotCreateSheet own={own} isBusy={isBusy} error={error} onClose={close} />}
      </Opened>
      <Opened over={agentGuide}>{(bot, close) => <AgentGuideSheet bot={bot} onClose={close} />}</Opened>
      <Opened over={guide}>{(_, close) => <BotConnectionGuideSheet onClose={close} />}</Opened>
    </Sheet>
  )
}

/** The list may have been scrolled far from what appears above it. */
const bringIntoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

/**
 * isBusy holds just for the bot whose token is being replaced. Creating another bot makes no row
 * spin.
 */
function BotRow({ bot, isBusy, onOpen }: { bot: OwnBot; isBusy: boolean; onOpen: () => void }) {
  const tr = useTr()
  const { ctl } = useIm()
  const { createdAt, name, runtime } = bot
  const effort = runtime?.effort ? ` (${runtime.effort})` : ''
  // With a host "mac", no model and effort "high" the note reads "mac · 模型: 默认 (high)"; an empty
  // host name drops out together with its dot. Without a runtime the creation time is shown,
  // except when it is 0, which readBot fills in for a missing time.
  const note = runtime
    ? [runtime.hostName, `${tr('模型')}: ${runtime.model || tr('默认')}${effort}`].filter(Boolean).join(' · ')
    : createdAt > 0 && createdText(createdAt, tr)
  return (
    <PersonRow
      face={<ImAvatar ctl={ctl} username={name} name={name} size={40} bot />}
      name={name}
      tags={
        <>
          <Tag>{tr('机器人')}</Tag>
          {runtime && (
            <Tag>
              <StateDot runtime={runtime} /> {botEngineLabel(runtime.engine)} · {botStateText(runtime, tr)}
            </Tag>
          )}
        </>
      }
      note={note}
      onClick={onOpen}
      sign={isBusy ? <Spinner size={18} /> : <Icon name="dots" size={18} full />}
    />
  )
}

interface MenuProps {
  bot: OwnBot
  own: OwnBots
  /**
   * The store's flag, not this bot's: a creation or another bot's new token blocks the replacement
   * here too, matching #withToken, which refuses a second one.
   */
  isBusy: boolean
  onGuide: () => void
  onClose: Close
}

function BotMenu({ bot, own, isBusy, onGuide, onClose }: MenuProps) {
  const tr = useTr()
  const confirm = useConfirm()
  // Closing first uncovers the list, where the new token card or the error will appear. Nothing
  // waits for the result, as it arrives through the store.
  const rotate = () => {
    onClose()
    void own.rotateToken(bot)
  }
  // The menu stays open behind the question, so declining leads back to it. After a yes it closes
  // before the request goes out, and a failure shows as the list's notice.
  const remove = async () => {
    const isSure = await confirm({
      title: `${tr('删除机器人')}「${bot.name}」?`,
      message: tr('它的 Token 会立刻失效,已经接入的脚本会全部断开,并且从所有群里移出 —— 不可恢复。'),
      confirmText: tr('删除'),
      danger: true,
    })
    if (!isSure) return
    onClose()
    await own.remove(bot)
  }
  return (
    <Sheet title={bot.name} close={onClose}>
      <div className={styles.cards}>
        <Card>
          <Row icon="book" title={tr('连接文档')} onClick={onGuide} />
          <Row
            icon="refresh"
            title={tr('轮换 Token(旧的立即失效)')}
            leads="nowhere"
            disabled={isBusy}
            onClick={rotate}
          />
        </Card>
        <Card>
          <Row danger icon="trash" title={tr('删除机器人')} leads="nowhere" onClick={() => void remove()} />
        </Card>
      </div>
    </Sheet>
  )
}

interface CreateProps {
  own: OwnBots
  isBusy: boolean
  error: string
  onClose: Close
}

function BotCreateSheet({ own, isBusy, error, onClose }: CreateProps) {
  const tr = useTr()
  const [name, setName] = useState('')
  // The effect does nothing on mount; dropError is its cleanup, so a failed attempt doesn't turn
  // up in the list's notice after this sheet closes. It can be passed bare because it is an arrow
  // property bound to the store.
  useEffect(() => own.dropError, [own])
  const create = async () => {
    // The store answers true only once a token has come. Otherwise the sheet stays with the typed
    // name and the error, ready for another try. Trimming is left to the store.
    if (await own.create(name)) onClose()
  }
  // While the request runs the sheet refuses to close and the name is read-only, so the answer
  // meets the same name that was sent.
  return (
    <Sheet title={tr('创建机器人')} close={onClose} mayClose={() => !isBusy}>
      <Form label={tr('创建机器人')} focus="first" onSubmit={create}>
        <TextField
          label={tr('给机器人起个名字(如 订单通知)')}
          labelHidden
          placeholder={tr('给机器人起个名字(如 订单通知)')}
          maxLength={longestName}
          readOnly={isBusy}
          value={name}
          error={error}
          onChange={setName}
        />
        <Button type="submit" kind="primary" size="tall" wide busy={isBusy} disabled={!name.trim()}>
          {tr(isBusy ? '创建中…' : '创建')}
        </Button>
      </Form>
    </Sheet>
  )
}
