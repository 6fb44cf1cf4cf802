import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import type { BotAccount } from '#people/contacts/contactRecords.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import type { ImApiResult } from '#relay/http/imApi.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useIm } from '../../Im.ts'
import { BotManager } from '../BotManager.ts'
import { BotRenameSheet } from './BotRenameSheet.tsx'
import { RemarkSheet } from './RemarkSheet.tsx'

/** What lies over the contacts. */
export type ContactSheet =
  { kind: 'friend' | 'remark'; username: string } | { kind: 'bot' | 'rename' | 'manage'; bot: BotAccount }

interface Props {
  sheet: ContactSheet
  onSheet: (sheet: ContactSheet | undefined) => void
}

export function ContactSheets({ sheet, onSheet }: Props) {
  const close = () => onSheet(undefined)
  switch (sheet.kind) {
    case 'friend':
      return <FriendActionSheet username={sheet.username} onSheet={onSheet} />
    case 'remark':
      return <RemarkSheet username={sheet.username} close={close} />
    case 'bot':
      return <BotActionSheet bot={sheet.bot} onSheet={onSheet} />
    case 'rename':
      return <BotRenameSheet bot={sheet.bot} close={close} />
    case 'manage':
      return <BotManager initialMenuBot={sheet.bot.name} onClose={close} />
  }
}

function FriendActionSheet({ username, onSheet }: { username: string } & Pick<Props, 'onSheet'>) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const contacts = contactsFor(ctl)
  const name = usePeopleNames(ctl).displayNameOf(username)
  const tell = ({ error }: ImApiResult, done: string) =>
    messaging.notice.show(error === undefined ? tr(done) : error || tr('操作失败'))
  const block = async () => {
    onSheet(undefined)
    const isSure = await confirmDialog({
      title: `${tr('拉黑')} ${name}?`,
      message: tr('对方将无法给你发消息'),
      confirmText: tr('拉黑'),
      danger: true,
    })
    if (isSure) tell(await contacts.block(username), '已拉黑')
  }
  const remove = async () => {
    onSheet(undefined)
    const isSure = await confirmDialog({
      message: `${tr('删除好友')} ${name}?`,
      confirmText: tr('删除'),
      danger: true,
    })
    if (!isSure) return
    tell(await contacts.removeFriend(username), '已删除')
    void messaging.chats.refresh()
  }
  return (
    <Sheet title={name} close={() => onSheet(undefined)}>
      <Card>
        <Row
          icon="pencil"
          title={tr('设置备注')}
          leads="nowhere"
          onClick={() => onSheet({ kind: 'remark', username })}
        />
        <Row danger icon="ban" title={tr('拉黑')} leads="nowhere" onClick={block} />
        <Row danger icon="trash" title={tr('删除好友')} leads="nowhere" onClick={remove} />
      </Card>
    </Sheet>
  )
}

function BotActionSheet({ bot, onSheet }: { bot: BotAccount } & Pick<Props, 'onSheet'>) {
  const tr = useTr()
  return (
    <Sheet title={bot.name} close={() => onSheet(undefined)}>
      <Card>
        <Row
          icon="pencil"
          title={tr('改名')}
          leads="nowhere"
          onClick={() => onSheet({ kind: 'rename', bot })}
        />
        <Row
          icon="robot"
          title={tr('机器人管理')}
          leads="nowhere"
          onClick={() => onSheet({ kind: 'manage', bot })}
        />
      </Card>
    </Sheet>
  )
}
