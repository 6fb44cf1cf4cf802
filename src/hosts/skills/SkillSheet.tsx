/*
 * Shows the details of one skill row with a button to switch it and, unless it is built in, one to
 * delete it. Switching calls `onSwitch` at once, while deleting goes through a confirmation and
 * calls `onDelete` after a yes. The sheet changes no skill itself; its caller carries out the
 * work.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './SkillSheet.module.css'
import { type SkillRow, worldScopeLabel } from './skillRows.ts'

interface Props {
  row: SkillRow
  hostName: string
  disabled: boolean
  onSwitch: () => void
  onDelete: () => void
  close: Close
}

/** One skill, or a group of them: switched on or off, and deleted after a question. */
export function SkillSheet({ row, hostName, disabled, onSwitch, onDelete, close }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  // `enabled` has three states. A group at `some` is offered 启用, which agrees with
  // `SkillsOfHost.switch`, where anything but `all` is turned on.
  const { label, members, isBuiltin, isFromStore, enabled, scope } = row
  const isGroup = members.length > 1
  const count = members.length
  // Built in is tested first, so it wins if both flags are set.
  const source = isBuiltin ? tr('官方') : isFromStore ? tr('商店') : tr('用户技能')
  const askFirst = async () => {
    // An empty host name falls back to a general phrase, so the question never shows empty quotes.
    const place = hostName ? `「${hostName}」` : tr('这台电脑')
    const effect = isGroup
      ? `${tr('这一组的')} ${count} ${tr('个模块会从')}${place}${tr('上一起删除,不可恢复。')}`
      : `${tr('它会从')}${place}${tr('上删除,不可恢复。')}`
    // The message gains a warning when the scope has more than one world, because the deletion
    // then affects both.
    const isConfirmed = await confirm({
      title: `${isGroup ? tr('卸载整组') : tr('删除')}「${label}」`,
      message:
        effect + (scope.length > 1 ? ` ${tr('此技能由代码和助理共用，删除后两个模块都无法使用。')}` : ''),
      confirmText: tr('确认删除'),
      danger: true,
    })
    if (isConfirmed) onDelete()
  }
  return (
    <Sheet title={label} close={close}>
      {members[0].description && <p className={styles.description}>{members[0].description}</p>}
      <p className={styles.facts}>
        {[source, hostName, tr(worldScopeLabel([row.world]))].filter(Boolean).join(' · ')}
      </p>
      {isGroup && <p className={styles.facts}>{members.map(({ name }) => name).join(' · ')}</p>}
      <div className={styles.buttons}>
        <Button size="tall" disabled={disabled} onClick={onSwitch}>
          {enabled === 'all' ? tr('停用') : tr('启用')}
        </Button>
        {!isBuiltin && (
          <Button kind="danger" size="tall" disabled={disabled} onClick={() => void askFirst()}>
            {isGroup ? `${tr('卸载整组')}（${count}）` : tr('删除技能')}
          </Button>
        )}
      </div>
    </Sheet>
  )
}
