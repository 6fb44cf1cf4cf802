/*
 * Shows three kinds of group as rows and writes the chosen one to the creation store, along with
 * the organisation or the number of days that the kind calls for. Organisations come from the
 * directory, and without one the organisation row is disabled and its note tells why. The sheet
 * doesn't check the form itself: the button calls creation.next, and an error from the store
 * appears under the days field.
 */
import { useTr } from '#i18n/locale.ts'
import { useOrgDirectory } from '#people/contacts/useContacts.ts'
import { maxGroupDissolveDays, minGroupDissolveDays } from '#shared/im/groups.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { GroupForm } from '../../data/groups/GroupCreation.ts'
import { useIm } from '../../Im.ts'
import styles from './plus.module.css'

/** Asks what kind of group it is to be. */
export function GroupKindSheet({ close }: { close: Close }) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { creation } = messaging.groups
  const { days, error, kind, orgId } = useStore(creation)
  const { error: orgError, isLoaded, orgs } = useOrgDirectory(ctl)
  const hasOrg = orgs.length > 0
  // Used only while there are no organisations. The order counts: a directory that has loaded is
  // reported as empty even if an error is set as well, and loading is assumed only when neither is
  // the case.
  const noOrg = isLoaded ? '暂未拥有任何企业' : orgError ? '加载失败' : '加载中…'
  // Titles and notes are keys that go through tr when the rows are drawn, so text put in here must
  // have its translations.
  const choices: readonly { kind: GroupForm['kind']; title: string; note: string; disabled?: boolean }[] = [
    {
      kind: 'org',
      title: '企业群',
      note: hasOrg ? '文件计入公司空间' : noOrg,
      disabled: !hasOrg,
    },
    { kind: 'personal', title: '个人群', note: '文件计入个人空间' },
    { kind: 'temp', title: '临时群', note: '到期自动解散，聊天记录与文件一并删除' },
  ]
  // Choosing the organisation kind also picks an organisation, so that the chips below start with
  // one selected. With no orgId and the organisations A and B, the edit carries A's id; with B
  // already picked it carries only the kind. The assertion on the first entry rests on the row
  // being disabled while the list is empty, so the two must change together. For the other kinds
  // false is spread, which adds nothing.
  const choose = (next: GroupForm['kind']) =>
    creation.edit({ kind: next, ...(next === 'org' && !orgId && { orgId: orgs[0]!.id }) })
  return (
    <Sheet
      title={tr('选择群类型')}
      close={close}
      actions={
        <Button kind="primary" size="tall" wide onClick={creation.next}>
          {tr('下一步')}
        </Button>
      }
    >
      <Card>
        {choices.map((choice) => (
          <Row
            key={choice.kind}
            title={tr(choice.title)}
            note={tr(choice.note)}
            selected={choice.kind === kind}
            disabled={choice.disabled}
            onClick={() => choose(choice.kind)}
          />
        ))}
      </Card>
      {kind === 'org' && (
        <div className={styles.more}>
          {orgs.map(({ id, name }) => (
            <Chip key={id} selected={id === orgId} onClick={() => creation.edit({ orgId: id })}>
              {name}
            </Chip>
          ))}
        </div>
      )}
      {kind === 'temp' && (
        <div className={styles.more}>
          <TextField
            label={tr('解散时间')}
            inputMode="numeric"
            value={days}
            onChange={(days) => creation.edit({ days })}
            after={tr('天')}
            error={error}
            hint={`${minGroupDissolveDays} – ${maxGroupDissolveDays}`}
          />
        </div>
      )}
    </Sheet>
  )
}
