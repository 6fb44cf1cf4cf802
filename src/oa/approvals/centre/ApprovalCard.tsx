/*
 * Draws one approval as a card and, while `opened` is given, its details underneath. Whether it is
 * unfolded is decided by the parent; the card only reports taps. Its own work is the quick
 * approval: a dialog asks first, its `act` sends the decision through `actOnApproval`, and a
 * success is announced and passed on with `organisation.changed()`.
 */
import { useId, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { useBusyQuestion } from '#ui/layers/leaving.ts'
import { useStore } from '#ui/useStore.ts'
import type { OfficeViewProps } from '../../OfficeView.ts'
import { namesApart } from '../../people/memberRules.ts'
import { actOnApproval, type LostActions } from '../actOnApproval.ts'
import { isPending, type OaApproval } from '../approval.ts'
import { approvalStatusLabel, oaPersonName } from '../approvalTexts.ts'
import { ApprovalDetail } from '../detail/ApprovalDetail.tsx'
import type { OpenApproval } from '../detail/OpenApproval.ts'
import styles from './ApprovalCard.module.css'

interface Props extends Pick<OfficeViewProps, 'organisation' | 'say'> {
  approval: OaApproval
  /** Its card is unfolded. */
  opened?: OpenApproval
  /** It can be approved without being opened. */
  canApprove: boolean
  /**
   * Gives the signal an action is bound to; once it has aborted, a success isn't announced any
   * more.
   */
  whileShown: () => AbortSignal
  onToggle: () => void
  /**
   * Folds at once, whereas the list has `onToggle` go through its guard for drafts. The details
   * call it as `onHandedOn`.
   */
  onFold: () => void
  openApproval: (id: string) => void
  refile: (approval: OaApproval) => void
}

/**
 * The time of day is enough, as the list puts the date above each group of cards.
 */
const clock = (time: number) =>
  new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' }).format(time)

/** One approval of the list, which unfolds into all of it. */
export function ApprovalCard(props: Props) {
  const { organisation, say, approval, opened, canApprove, whileShown, onToggle, openApproval, refile } =
    props
  const tr = useTr()
  // Lets the card be scrolled back into view when its details have grown.
  const card = useRef<HTMLDivElement>(null)
  const isOpen = opened !== undefined
  const aboutId = useId()

  const { createdAt, initiator, sn, status, typeName } = approval
  const name = oaPersonName(initiator)
  const members = useStore(organisation, (view) => view.members)
  // Worked out with the whole member list at hand, while `name` looks at this person alone and
  // only serves the avatar.
  const who = namesApart(members)(initiator)
  const [isApproving, setIsApproving] = useState(false)
  // Somebody who is led elsewhere after their yes would never hear that it wasn't sent any more.
  useBusyQuestion(
    isApproving,
    () => !isApproving,
    () => false,
  )
  const approve = async () => {
    // Taken once, before the question, so that the dialog, the request and the message all depend
    // on the same signal.
    const wanted = whileShown()
    // Made outside `act`: should the dialog run `act` again after an error, that try gets the same
    // map as the one before.
    const lost: LostActions = new Map()
    const act = async () => {
      // Set here and not before the dialog, so a question that is merely open doesn't count as an
      // approval under way.
      setIsApproving(true)
      const outcome = await actOnApproval(
        organisation,
        approval.id,
        { kind: 'approve', comment: '' },
        { wanted, lost },
      )
      // An error's text goes back to the dialog. No outcome at all ends here too, without a text,
      // so what follows runs after a success only.
      if (!outcome || outcome.error !== undefined) return outcome?.error
      if (!wanted.aborted) say(tr('已同意'))
      // Runs even if `wanted` has aborted by now: the approval did go through, and only the
      // message is dropped.
      organisation.changed()
    }
    await confirmDialog({
      title: tr('确认同意这份申请？'),
      message: `${who} · ${typeName} · ${sn}`,
      confirmText: tr('确认'),
      until: wanted,
      act,
    })
    // Comes after the dialog has settled, so the flag stays set between a failed try and the next
    // one.
    setIsApproving(false)
  }

  return (
    <article ref={card} className={styles.card}>
      <Card>
        <div className={styles.head}>
          <button type="button" className={styles.toggle} aria-expanded={isOpen} onClick={onToggle}>
            <ImAvatar
              ctl={organisation.ctl}
              username={initiator.username}
              name={name}
              size={40}
              cachedOnly={initiator.agent}
            />
            <span id={aboutId} className={styles.words}>
              <span className={styles.title}>
                <span className={styles.type}>{typeName}</span>
                <Tag>{approvalStatusLabel(status, tr)}</Tag>
              </span>
              <span className={styles.who}>
                {who} · {clock(createdAt)}
              </span>
              <span className={styles.number}>{sn}</span>
            </span>
          </button>
          {canApprove && !isOpen && isPending(approval) && (
            <span className={styles.quick}>
              {/* A new one pushes the others down. */}
              <Button
                ref={ignoreEarlyTaps}
                size="small"
                aria-describedby={aboutId}
                onClick={() => void approve()}
              >
                {tr('快速同意')}
              </Button>
            </span>
          )}
          <span className={styles.chevron} data-open={isOpen || undefined}>
            <Icon name="chevronDown" size={16} />
          </span>
        </div>
        {opened && (
          <ApprovalDetail
            organisation={organisation}
            say={say}
            opened={opened}
            whileShown={whileShown}
            openApproval={openApproval}
            onHandedOn={props.onFold}
            refile={refile}
            onGrown={() => card.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })}
          />
        )}
      </Card>
    </article>
  )
}
