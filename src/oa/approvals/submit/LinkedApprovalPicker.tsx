/*
 * Lets the user pick earlier approvals for a link field, in a sheet with search and paging. The
 * choice lives in the form: the button and the sheet both show what the form holds, and each
 * toggle writes a whole new list back at once, so the closing button has nothing to save. The
 * searchable list belongs to the sheet's content and is separate from the choice, so chosen
 * approvals stay listed as chips even when a search doesn't find them.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { PickerButton } from '#ui/sheets/PickerButton.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OaFormField } from '../../forms/formFields.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { ApprovalForm } from './ApprovalForm.ts'
import { LinkableApprovals } from './LinkableApprovals.ts'
import { type LinkableApproval, linkableName } from './linkable.ts'
import styles from './submit.module.css'

/**
 * Kept by disabling further rows in the sheet; toggle itself doesn't check it.
 */
const mostLinks = 5
/**
 * Shared, so that a field without links gives the selector the same object each time.
 */
const none: readonly LinkableApproval[] = []

interface Props {
  form: ApprovalForm
  field: OaFormField
}

/** Earlier approvals that this one refers to. */
export function LinkedApprovalPicker({ form, field }: Props) {
  const { key, label, required } = field
  const tr = useTr()
  const choosing = useOver()
  const chosen = useStore(form, ({ links }) => links.get(key) ?? none)
  const isSubmitting = useStore(form, (view) => view.isSubmitting)
  // A plain key is enough as the slot here, since the links are stored for the form itself and not
  // for a detail row.
  const isMissing = useStore(form, ({ gap }) => gap?.slot === key)
  return (
    <Field label={label} required={required}>
      <PickerButton
        icon="chevronDown"
        text={chosen.map(linkableName).join('、')}
        placeholder={tr('选择关联申请')}
        className={isMissing ? styles.missing : undefined}
        disabled={isSubmitting || !form.type.capabilities.approvalLinks}
        onClick={() => choosing.open(true)}
      />
      <Opened over={choosing}>
        {(_, close) => <Choice form={form} field={field} chosen={chosen} close={close} />}
      </Opened>
    </Field>
  )
}

interface ChoiceProps extends Props {
  chosen: readonly LinkableApproval[]
  close: Close
}

function Choice({ form, field, chosen, close }: ChoiceProps) {
  const tr = useTr()
  const [search, setSearch] = useState('')
  // The initialiser runs once per mount, so the search text and the loaded pages outlast each new
  // render.
  const [list] = useState(() => new LinkableApprovals(form.organisation, form.type.id, field.key))
  const { error, isLoaded, isLoading, more, rows } = useStore(list)
  // Loads the first page. The search can't do this, because list.search returns early while its
  // text is unchanged.
  useEffect(() => {
    void list.restart()
  }, [list])
  const toggle = (approval: LinkableApproval) => {
    // A shorter list means that the approval was chosen, so it is taken out: toggling b in [a, b]
    // leaves [a]. If the length stays the same it is appended: toggling c gives [a, b, c].
    const others = chosen.filter(({ id }) => id !== approval.id)
    form.setLinks(field.key, others.length < chosen.length ? others : [...chosen, approval])
  }
  return (
    <Sheet
      title={field.label}
      subtitle={tr('最多关联 5 份申请')}
      close={close}
      tall
      actions={<Button onClick={close}>{tr('完成')}</Button>}
    >
      <SearchField
        value={search}
        onChange={setSearch}
        onApply={list.search}
        placeholder={tr('搜索关联申请')}
        keepsFocus
      />
      <div className={styles.chosen}>
        {chosen.length === 0 ? (
          <p className={styles.none}>{tr('选择关联申请')}</p>
        ) : (
          <Strip>
            {chosen.map((approval) => (
              <Chip key={approval.id} onClick={() => toggle(approval)}>
                {approval.sn} · {tr('移除')}
              </Chip>
            ))}
          </Strip>
        )}
      </div>
      <OaErrorRetry error={error} loading={isLoading} retry={() => void list.retry()} />
      <div className={styles.rows}>
        {rows.map((approval) => {
          // Compared by id, since a reloaded list may hold other objects for the same approvals. A
          // chosen row stays enabled at the limit, so that it can still be deselected.
          const isChosen = chosen.some(({ id }) => id === approval.id)
          const { remaining } = approval
          return (
            <Row
              key={approval.id}
              title={linkableName(approval)}
              note={
                remaining === null
                  ? tr('无金额申请仅可关联一次')
                  : `${tr('剩余额度')} ¥${remaining.toFixed(2)}`
              }
              selected={isChosen}
              disabled={!isChosen && chosen.length >= mostLinks}
              onClick={() => toggle(approval)}
            />
          )
        })}
      </div>
      {isLoading && !more && <p className={styles.waiting}>{tr('加载中…')}</p>}
      {isLoaded && !error && rows.length === 0 && <p className={styles.waiting}>{tr('暂无记录')}</p>}
      {more && (
        <Button kind="text" wide busy={isLoading} onClick={() => void list.loadMore()}>
          {tr('加载更多')}
        </Button>
      )}
    </Sheet>
  )
}
