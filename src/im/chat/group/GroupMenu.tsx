/*
 * Offers a group's cloud files, to-dos and settings in a sheet headed by the group's name and
 * size. The heading takes its numbers from the group's store or, until that has info, from the
 * conversation's row. Choosing an entry closes the sheet first and then opens a page or another
 * layer.
 */
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Badge } from '#ui/kit/Badge.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import styles from './group.module.css'
import { useOpenTodos } from './useOpenTodos.ts'

/** Everything that a group has besides its messages. */
export function GroupMenu({ onClose }: LayerProps<'groupMenu'>) {
  const tr = useTr()
  const { layers, pages } = useVisit()
  const conv = useConv()
  const row = useConversation()
  const title = useChatTitle(conv, row)
  const openTodos = useOpenTodos()
  const info = useStore(useIm().messaging.groups.of(conv), ({ info }) => info)
  // Agents count as members here. With 5 people and 2 agents the heading says 7, whichever source
  // supplies the numbers; with neither source, count is undefined and the heading falls back to 0.
  const count = info ? info.members.length + info.agents.length : row && row.memberCount + row.agentCount
  useBackHandler(() => {
    onClose()
    return true
  })
  // Cloud and settings are pages, whereas the to-dos below are a layer; both ways call onClose
  // before anything new is shown.
  const openPage = (kind: 'cloud' | 'groupSettings') => {
    onClose()
    pages.open({ kind })
  }
  const showTodos = () => {
    onClose()
    layers.show({ kind: 'todos' })
  }
  return (
    <Sheet label={title} close={onClose}>
      <p className={styles.about}>
        <Icon name="users" size={18} full />
        <bdi className={styles.name}>{title}</bdi>
        <span className={styles.count}>{counted(count ?? 0, tr('位成员'))}</span>
      </p>
      <Card>
        <Row icon="drive" title={tr('文档 / 表格 / 云盘')} onClick={() => openPage('cloud')} />
        <Row
          icon="todo"
          title={tr('群待办')}
          value={openTodos > 0 && <Badge count={openTodos} />}
          onClick={showTodos}
        />
        <Row icon="settings" title={tr('群设置')} onClick={() => openPage('groupSettings')} />
      </Card>
    </Sheet>
  )
}
