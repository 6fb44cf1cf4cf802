/*
 * Lists an organisation's kinds of approval and hands the chosen one to select, either for filing
 * or for designing. In design mode it also offers to create a kind and to add the built-in
 * templates, and shows a waiting or error state instead of the list while the role isn't that of
 * an admin. While templates are being added, one flag blocks a second request and leaving the
 * page.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../approvalType.ts'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import { OaPageHeader } from '../kit/OaPageHeader.tsx'
import type { OfficeViewProps } from '../OfficeView.ts'
import { isKnownAdmin } from './approvalActions.ts'
import { ApprovalTypeList } from './designer/ApprovalTypeList.tsx'
import styles from './TypesPage.module.css'

interface Props extends OfficeViewProps {
  /** The kinds are designed here; else one of them is filed. */
  isDesign: boolean
  select: (type: OaApprovalType) => void
  create: () => void
}

/** The kinds of approval of an organisation, to file or to design one. */
export function TypesPage({
  organisation,
  isDesign,
  select,
  create,
  say,
  onBack,
  onSwitchOrg,
  onView,
}: Props) {
  const tr = useTr()
  const office = useStore(organisation)
  const { detail, myRole } = office
  const [isSeeding, setIsSeeding] = useState(false)
  // The system's back is answered here and does nothing while the request runs; the header's back
  // button is held by the same flag.
  useBackHandlerWhen(isSeeding, () => true)

  const seed = async () => {
    // The role is tested again at the moment of the click, and stricter than for showing the list:
    // it must be loaded without an error.
    if (isSeeding || !isKnownAdmin(office)) return
    setIsSeeding(true)
    const reply = await organisation.ask('POST', `${organisation.path}/seed-types`)
    await organisation.reloadTypes()
    setIsSeeding(false)
    if (!reply) return
    // Where the answer got lost, the list tells, if it was there before.
    const { types } = organisation.snapshot()
    // `office` is still the view from the render in which the click happened, while `types` comes
    // after the reload. With 3 kinds before and 5 after, 2 are new. If the list wasn't ready
    // before, nothing is counted, since each kind would look new.
    const isNew = ({ id }: OaApprovalType) => office.types.every((type) => type.id !== id)
    const added = office.typeList.isReady ? types.filter(isNew).length : 0
    if (!reply.ok && added === 0) return say(reply.error || tr('操作未成功，请重试'))
    // The count from the lists goes first; where it is 0 the relay's own number is used, and 0 if
    // that is no number.
    say(`${tr('已补齐内置模板')} (+${added || Number(reply.ok?.added) || 0})`)
  }

  const isStranger = isDesign && !isOaAdmin(myRole)
  return (
    <div className={styles.page}>
      <OaPageHeader
        title={tr(isDesign ? '配置审批' : '发起审批')}
        organisation={organisation}
        back={() => !isSeeding && onBack()}
        switchOrg={onSwitchOrg}
      />
      {isStranger ? (
        <div className={styles.waiting}>
          <OaErrorRetry error={detail.error} loading={detail.isLoading} retry={organisation.reloadRole} />
          {detail.isLoading && !detail.isReady && <p>{tr('加载中…')}</p>}
        </div>
      ) : (
        <div className={styles.list}>
          <ApprovalTypeList
            organisation={organisation}
            select={select}
            configure={isDesign ? undefined : () => onView('types')}
            design={isDesign ? { create, seed: () => void seed(), isSeeding } : undefined}
          />
        </div>
      )}
    </div>
  )
}
