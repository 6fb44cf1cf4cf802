/*
 * Lists the approval kinds with chips that filter by category, in two modes that design switches.
 * Without design a row leads on with the chosen kind; with it, select opens a kind for editing,
 * and users who can't manage get rows that do nothing. Kinds, role and load states come from the
 * organisation's store, so the head, the empty text and the rows change as those arrive. Only the
 * chosen category is local state.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { approverSummary } from '../../kit/approverSummary.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { Organisation } from '../../Organisation.ts'
import styles from './ApprovalTypeList.module.css'
import { approvalCategories } from './approvalCategories.ts'

interface Props {
  organisation: Organisation
  /** One is filed, or edited where kinds are designed. */
  select: (type: OaApprovalType) => void
  /** Lets admins design the kinds; the others only see them. */
  design?: Design
  /** Leads admins who have no kind to file to where they are designed. */
  configure?: () => void
}

interface Design {
  create: () => void
  /** Adds the kinds that every organisation begins with. */
  seed: () => void
  /**
   * While it is true, creating a kind and opening one are disabled as well.
   */
  isSeeding: boolean
}

/** The kinds of approval of an organisation. */
export function ApprovalTypeList({ organisation, select, design, configure }: Props) {
  const tr = useTr()
  const [category, setCategory] = useState('')
  const { detail, myRole, typeList, types } = useStore(organisation)
  const categories = approvalCategories(tr)
  const known = categories.map(({ value }) => value)
  // A kind whose category is not among the known ones counts as 其他. The empty category is the
  // first chip and shows all kinds, whatever theirs is.
  const shown = types.filter((type) => {
    const its = known.includes(type.category) ? type.category : '其他'
    return category === '' || category === its
  })
  // Stays false until the role has loaded without an error, so an admin first gets the read-only
  // view.
  const canManage = detail.isReady && !detail.error && isOaAdmin(myRole)
  // A category with no kinds gets the empty text too, but the button to configure needs the whole
  // list to be empty, an admin and a configure callback. Kinds already in the store stay on show
  // beside a load error, because the card depends only on shown.
  return (
    <>
      <Strip role="group" aria-label={tr('审批分类')}>
        {[{ value: '', label: tr('全部') }, ...categories].map(({ label, value }) => (
          <Chip key={value} aria-current={value === category || undefined} onClick={() => setCategory(value)}>
            {label}
          </Chip>
        ))}
      </Strip>
      <div className={styles.list}>
        <OaErrorRetry
          error={typeList.error}
          loading={typeList.isLoading}
          retry={() => void organisation.reloadTypes()}
        />
        {design ? (
          <DesignHead organisation={organisation} canManage={canManage} {...design} />
        ) : (
          <p className={styles.note}>{tr('选择审批类型，填写表单后提交。')}</p>
        )}
        {!typeList.isReady && typeList.isLoading && <p className={styles.waiting}>{tr('加载中…')}</p>}
        {typeList.isReady && !typeList.error && shown.length === 0 && (
          <div className={styles.waiting}>
            <p>{tr('还没有审批类型')}</p>
            {types.length === 0 && canManage && configure && (
              <Button onClick={configure}>{tr('配置审批')}</Button>
            )}
          </div>
        )}
        {shown.length > 0 && (
          <Card>
            {shown.map((type) => (
              <ApprovalTypeCard
                key={type.id}
                type={type}
                manage={design !== undefined}
                readOnly={design !== undefined && !canManage}
                busy={design?.isSeeding ?? false}
                select={select}
              />
            ))}
          </Card>
        )}
      </div>
    </>
  )
}

interface HeadProps extends Design {
  organisation: Organisation
  canManage: boolean
}

function DesignHead({ organisation, canManage, create, seed, isSeeding }: HeadProps) {
  const tr = useTr()
  const { detail } = useStore(organisation)
  if (canManage)
    return (
      <div className={styles.tools}>
        <Button icon="plus" disabled={isSeeding} onClick={create}>
          {tr('新建类型')}
        </Button>
        <Button busy={isSeeding} onClick={seed}>
          {tr('补齐内置模板')}
        </Button>
      </div>
    )
  // Reached by members and also while the role is unknown. The text tells the two apart by
  // isReady, and a failed load can be tried again here.
  return (
    <>
      <OaErrorRetry
        error={detail.error}
        loading={detail.isLoading}
        retry={() => void organisation.reloadRole()}
      />
      <p className={styles.note}>
        {detail.isReady ? tr('查看模式 —— 配置审批类型是管理员的事') : tr('正在加载企业权限…')}
      </p>
    </>
  )
}

interface CardProps {
  type: OaApprovalType
  manage: boolean
  readOnly: boolean
  busy: boolean
  select: (type: OaApprovalType) => void
}

function ApprovalTypeCard({ type, manage, readOnly, busy, select }: CardProps) {
  const tr = useTr()
  const count = counted(type.fields.length, tr('个字段'))
  const look = {
    leading: (
      <span aria-hidden="true" className={styles.icon}>
        {type.icon || <Icon name="file" size={20} full />}
      </span>
    ),
    title: type.name,
    note: approverSummary(type, tr),
  }
  // Returns before the clickable row is built, so select can't be reached from here, whatever busy
  // says.
  if (readOnly) return <Row {...look} value={count} />
  const edits = (
    <span className={styles.edits}>
      {count}
      <Icon name="squarePencil" size={16} full />
    </span>
  )
  // In design mode the value is the field count with a pencil; when filing, it is false and no
  // count is passed on.
  return (
    <Row
      {...look}
      value={manage && edits}
      leads={manage ? 'nowhere' : 'on'}
      disabled={busy}
      onClick={() => select(type)}
    />
  )
}
