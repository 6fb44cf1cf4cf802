import { useTr } from '#i18n/locale.ts'
import type { BotAccount } from '#people/contacts/contactRecords.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useIm } from '../../Im.ts'
import { useFriendActions } from '../../people/useFriendActions.ts'
import { BotManager } from '../BotManager.ts'
import { BotRenameSheet } from './BotRenameSheet.tsx'
import { RemarkSheet } from './RemarkSheet.tsx'

/** What lies over the contacts. */
export type ContactSheet =
  | { kind: 'friend' | 'remark'; username: string }
  | { kind: 'assistant'; device: string }
  | { kind: 'bot' | 'rename' | 'manage'; bot: BotAccount }

const AssistantCard = onDemand(async () => (await import('../../people/AssistantCard.tsx')).AssistantCard)

interface Props {
  sheet: ContactSheet
  onSheet: (sheet: ContactSheet | undefined) => void
}

export function ContactSheets({ sheet, onSheet }: Props) {
  const { places } = useIm()
  const close = () => onSheet(undefined)
  switch (sheet.kind) {
    case 'friend':
      return <FriendActionSheet username={sheet.username} onSheet={onSheet} />
    case 'remark':
      return <RemarkSheet username={sheet.username} close={close} />
    case 'assistant': {
      const { device } = sheet
      const write = () => {
        close()
        places.openAssistantChat(device)
      }
      return <AssistantCard device={device} onMessage={write} onClose={close} />
    }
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
  const name = usePeopleNames(useIm().ctl).displayNameOf(username)
  const { block, removeFriend } = useFriendActions(username)
  const then = (act: () => Promise<unknown>) => () => {
    onSheet(undefined)
    void act()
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
        <Row danger icon="ban" title={tr('拉黑')} leads="nowhere" onClick={then(block)} />
        <Row danger icon="trash" title={tr('删除好友')} leads="nowhere" onClick={then(removeFriend)} />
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
