/*
 * Lets somebody clock in away from the office and shows how the last try went. The FieldPunch
 * store holds the state, and the entry and its panel both read it through useStore, so neither
 * keeps a copy. Until the store's gate is open, only the running check of the account, or its
 * failure with a retry button, is rendered. After that a head button opens the panel, where a trip
 * is chosen, photos are taken and the punch is submitted. A request whose result is unknown goes
 * first: while it is pending, choosing and photographing give way to confirming or abandoning it.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useInterruptedPhoto } from '#media/capture/camera/useInterruptedPhoto.ts'
import { isNativeApp } from '#platform/native.ts'
import { formatFieldValue } from '#shared/office/fieldDates.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useLeaveQuestion } from '#ui/layers/leaving.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import type { BusinessTrip, FieldPunchEligibility } from '../clock/overview.ts'
import { PunchedAt } from '../clock/PunchedAt.tsx'
import type { PunchKind } from '../rules/receipt.ts'
import { type FieldPunch, hasPhotosToLose, type MissedPunch, tripOf } from './FieldPunch.ts'
import styles from './field.module.css'
import { mostPhotos } from './pendingFieldPunch.ts'

interface Props {
  field: FieldPunch
  eligibility: FieldPunchEligibility
  /** What the day asks for next. */
  kind: PunchKind
  /** A punch was recorded. */
  onDone: () => void
  /** Asks for an approval that makes up for a punch. */
  onMakeUp: (missed: MissedPunch) => void
}

/** Clocks in away from the office; it stands in the card of the ordinary punch. */
export function FieldPunchEntry(props: Props) {
  const { eligibility, field, kind, onMakeUp } = props
  const tr = useTr()
  // The store's own function serves as the effect, so it runs again when another store is passed
  // in, not on each render.
  useEffect(field.whileShown, [field])
  const view = useStore(field)
  const { gate, isOpen, isPending, outcome } = view
  const missed = outcome?.missed
  // The callback starts a check only after a failure, so a retry that falls due during 'checking'
  // doesn't begin a second one. Like the other hooks it stands above the early returns, because
  // React needs the same hooks in each render.
  useRetries(gate !== 'open', () => gate === 'failed' && field.check())
  if (gate === 'checking') return <p className={styles.checking}>{tr('正在核实打卡账号…')}</p>
  if (gate === 'failed')
    return (
      <div className={styles.part}>
        <Notice tone="danger">
          <span className={styles.text}>{outcome?.text}</span>
          <Button kind="text" size="small" onClick={() => void field.check()}>
            {tr('重试')}
          </Button>
        </Notice>
      </div>
    )
  // An eligible account without a trip can't punch either, since a punch is tied to one: eligible
  // true with no trips gives isClosed true. A pending request keeps the entry usable even then, or
  // its result could no longer be confirmed here.
  const isPossible = eligibility.eligible && eligibility.trips.length > 0
  const isClosed = !isPossible && !isPending
  return (
    <div className={styles.entry}>
      {hasPhotosToLose(view) && <LeavingPhotos />}
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        disabled={isClosed}
        onClick={() => field.toggle(kind)}
      >
        <Icon name="briefcase" size={18} full />
        <span className={styles.text}>
          {tr('外勤打卡')}
          {isClosed && <small>{eligibility.reason || tr('暂无有效的已批准出差')}</small>}
        </span>
        {!isClosed && <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />}
      </button>
      {isOpen && !isClosed && <FieldPunchPanel {...props} />}
      {outcome && (
        <div className={styles.part}>
          <Notice tone={outcome.isError ? 'danger' : 'success'}>
            <span className={styles.text}>
              {outcome.text}
              {!outcome.isError && <PunchedAt organisation={field.organisation} />}
            </span>
            {missed && (
              <Button kind="text" size="small" onClick={() => onMakeUp(missed)}>
                {tr('申请补卡')}
              </Button>
            )}
          </Notice>
        </div>
      )}
    </div>
  )
}

/** Asks whoever leaves the photos; the question closes with what it is about. */
function LeavingPhotos() {
  const tr = useTr()
  const confirm = useConfirm()
  // The question is constantly on, because the entry mounts this component only while
  // hasPhotosToLose holds. The hook itself couldn't be called under such a condition.
  useLeaveQuestion(true, () =>
    confirm({ message: tr('放弃已拍摄的现场照片？'), confirmText: tr('放弃'), danger: true }),
  )
  return null
}

/**
 * Empty parts drop out, so a trip without sn and place is shown by its days alone, with no stray
 * dots.
 */
function tripText({ end, place, sn, start }: BusinessTrip) {
  const days = `${formatFieldValue('date', start)} — ${formatFieldValue('date', end)}`
  return [sn, place, days].filter(Boolean).join(' · ')
}

/**
 * The prop `kind` becomes `next`, as the view has a `kind` of its own: the submit label follows
 * the view's, while abandoning hands over what the day asks for now.
 */
function FieldPunchPanel({ field, eligibility, kind: next, onDone }: Props) {
  const tr = useTr()
  const view = useStore(field)
  useInterruptedPhoto(field.camera, field.addInterruptedPhoto)
  const { isAbandonable, isBusy, isPending, kind, photos } = view
  const trip = tripOf(view, eligibility)
  // Trip and photos are locked while a request runs and also while its result is open, so that
  // what is shown can't drift from what was sent.
  const isSettled = isBusy || isPending
  // Confirming a pending request needs no trip, photo or native app. A new punch needs all three,
  // so in a browser the button stays disabled whatever is chosen.
  const isReady = isPending || (trip !== undefined && photos.length > 0 && isNativeApp)
  const submit = async () => {
    if (await field.submit(eligibility)) onDone()
  }
  // Pending is looked at before the kind, so the user sees that pressing repeats the old request.
  // The texts stay untranslated here, since tr is applied once, at the button.
  const label = isPending
    ? '确认上次打卡结果（安全重试）'
    : kind === 'in'
      ? '提交外勤上班卡'
      : '提交外勤下班卡'
  return (
    <div className={styles.panel}>
      <p className={styles.hint}>{tr('本人现场拍照并获取实时定位，关联已批准出差。')}</p>
      {!isPending && (
        <SelectSheet
          ariaLabel={tr('关联出差')}
          value={trip?.id ?? ''}
          options={eligibility.trips.map((one) => ({ value: one.id, label: tripText(one) }))}
          onChange={field.chooseTrip}
          disabled={isSettled}
        />
      )}
      {photos.length > 0 && (
        <div className={styles.photos}>
          {photos.map((photo, at) => (
            <span key={photo.url} className={styles.taken}>
              {/* biome-ignore lint/plugin: the phone's own camera has just taken it. */}
              <img className={styles.photo} src={photo.url} alt={`${tr('现场照片')} ${at + 1}`} />
              {!isSettled && (
                <IconButton
                  icon="close"
                  label={`${tr('删除')} ${tr('现场照片')} ${at + 1}`}
                  onClick={() => field.removePhoto(photo)}
                />
              )}
            </span>
          ))}
        </div>
      )}
      {!isPending &&
        (isNativeApp ? (
          <Button
            icon="camera"
            wide
            disabled={isSettled || photos.length >= mostPhotos}
            onClick={() => void field.takePhoto()}
          >
            {`${tr('现场拍照')} (${photos.length}/${mostPhotos})`}
          </Button>
        ) : (
          <p className={styles.hint}>{tr('请在手机App内现场拍照，网页版不支持外勤提交。')}</p>
        ))}
      {isPending && !isAbandonable && (
        <p className={styles.hint}>{tr('结果未确认时请重试原请求，不要另打新卡。')}</p>
      )}
      <Button
        kind="primary"
        wide
        busy={isBusy}
        disabled={isAbandonable || !isReady}
        onClick={() => void submit()}
      >
        {tr(isBusy ? '处理中…' : label)}
      </Button>
      {isAbandonable && (
        <Button wide onClick={() => field.abandon(next)}>
          {tr('放弃本次请求 / 重新填写')}
        </Button>
      )}
    </div>
  )
}
