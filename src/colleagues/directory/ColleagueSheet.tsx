/*
 * Shows what can be done with one colleague and lets `presence` decide which rows are there and
 * enabled. Changes made here go through `act`, which closes the sheet and reports the outcome to
 * `onError`; editing, moving and handing over go through `goOn`, which closes it and lets the
 * parent open the next step. Grouping is the exception: it takes this sheet's place without
 * closing first. Removing and demoting ask for a confirmation before `act` runs.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import type { ColleagueGroup } from '#people/roster/colleague.ts'
import { hostPresenceLabel } from '#people/roster/hostPresence.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { ColleagueGroupsSheet } from '../groups/ColleagueGroupsSheet.tsx'
import { ColleagueChanges } from './ColleagueChanges.ts'
import styles from './ColleagueDirectory.module.css'
import type { DirectoryRow } from './sections.ts'

interface Props {
  ctl: MultiNodeController
  row: DirectoryRow
  groups: readonly ColleagueGroup[]
  hosts: readonly HostRow[]
  onEdit: () => void
  /** To another of the user's computers. */
  onMove: () => void
  /** To another person. */
  onHandOver: () => void
  /** Tells what went wrong, also after the sheet was closed; empty when all is well again. */
  onError: (text: string) => void
  onClose: Close
}

/**
 * The first two follow the name of the place, hence the leading space; the one for `unknown`
 * stands alone.
 */
const notes = {
  offline: ' 现在没开机 —— 改资料 / 取消身份都要它在线。',
  'host-gone': ' 的宿主设备已删除 —— 改资料 / 取消身份都够不着它了。',
  unknown: '这一刻读不到账号下的电脑列表 —— 改资料 / 取消身份 / 删除都先不动。',
}

/** Everything that can be done with a colleague besides talking to them. */
export function ColleagueSheet(props: Props) {
  const { ctl, row, groups, hosts, onEdit, onMove, onHandOver, onError, onClose } = props
  const tr = useTr()
  const confirm = useConfirm()
  const [isGrouping, setIsGrouping] = useState(false)
  const { colleague, place, presence } = row
  const { avatar, migration, name, pinnedAt, title } = colleague
  // Made anew at each render, so nothing may be kept in it from one render to the next.
  const changes = new ColleagueChanges(ctl, () => hosts)
  // The sheet closes before the request starts, so the result can arrive when it is gone; that is
  // why errors go to the parent. The first `onError('')` clears what an earlier try left behind,
  // the second call brings the new text, or an empty one when the action answers `undefined`.
  const act = async (action: () => Promise<string | undefined>) => {
    onClose()
    onError('')
    onError((await action()) ?? '')
  }
  const goOn = (open: () => void) => {
    onClose()
    open()
  }
  // The question comes while the sheet is still open. If the user declines, `act` doesn't run: the
  // sheet stays and an earlier error text isn't cleared.
  const demote = async () => {
    const isSure = await confirm({
      title: tr('取消同事身份'),
      message: `${tr('取消「')}${name}${tr('」的同事身份？')}\n${tr('对话会回到电脑的对话列表，内容一个字都不会删。')}`,
      confirmText: tr('取消同事身份'),
      cancelText: tr('保留'),
      danger: true,
    })
    if (isSure) await act(() => changes.demote(colleague))
  }
  // Can only be started for `host-gone`: the row is disabled for `offline` and not drawn for
  // `online` or `unknown`, where the computer may still exist.
  const remove = async () => {
    const hint = tr(
      '只删云端名册里的这一行：对话数据还在它那台电脑上，它重新登录回来时仍在。此操作不可恢复。',
    )
    const isSure = await confirm({
      title: tr('删除同事'),
      message: `${tr('删除同事「')}${name}${tr('」？')}\n${hint}`,
      confirmText: tr('删除'),
      cancelText: tr('保留'),
      danger: true,
    })
    if (isSure) await act(() => changes.remove(colleague))
  }
  // Must stay below the hooks, which have to run in the same order at each render. Nothing sets
  // `isGrouping` back, so closing the groups closes the whole thing and doesn't return here.
  if (isGrouping) {
    return <ColleagueGroupsSheet ctl={ctl} colleague={colleague} groups={groups} onClose={onClose} />
  }
  // An empty word drops the dot before it as well.
  const word = hostPresenceLabel(presence)
  // Moving needs the computer online or a `migration` already on the colleague, so a move that was
  // begun can be taken up again while the computer is off. Handing over needs it online and isn't
  // offered for a cloud host.
  return (
    <Sheet title={name} close={onClose}>
      <div className={styles.about}>
        <AgentAvatar name={name} avatar={avatar} size={46} />
        <p>
          {tr('岗位')}: {title}
          <br />
          {tr('电脑')}: {place}
          {word && ` · ${tr(word)}`}
        </p>
      </div>
      <div className={styles.cards}>
        <Card>
          <Row
            icon="pin"
            title={tr(pinnedAt ? '取消置顶' : '置顶')}
            leads="nowhere"
            onClick={() => void act(() => changes.togglePin(colleague))}
          />
          {presence === 'online' && <Row icon="pencil" title={tr('编辑资料')} onClick={() => goOn(onEdit)} />}
          <Row icon="folder" title={tr('设置分组')} onClick={() => setIsGrouping(true)} />
        </Card>
        <Card>
          <Row
            icon="laptop"
            title={tr('迁移到其他电脑')}
            disabled={presence !== 'online' && !migration}
            onClick={() => goOn(onMove)}
          />
          <Row
            icon="forward"
            title={tr('转交给他人')}
            disabled={presence !== 'online' || isCloudHostId(colleague.hostId)}
            onClick={() => goOn(onHandOver)}
          />
        </Card>
        {presence === 'online' ? (
          <Card>
            <Row danger icon="userMinus" title={tr('取消同事身份')} leads="nowhere" onClick={demote} />
          </Card>
        ) : (
          <p className={styles.hint}>{(presence === 'unknown' ? '' : place) + tr(notes[presence])}</p>
        )}
        {(presence === 'host-gone' || presence === 'offline') && (
          <Card>
            <Row
              danger
              icon="trash"
              title={tr('删除同事')}
              leads="nowhere"
              disabled={presence === 'offline'}
              onClick={remove}
            />
          </Card>
        )}
        {presence === 'offline' && (
          <p className={styles.hint}>{tr('宿主只是离线 —— 等它上线，或先把那台电脑从设备列表移除。')}</p>
        )}
      </div>
    </Sheet>
  )
}
