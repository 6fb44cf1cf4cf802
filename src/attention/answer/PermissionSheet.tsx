/*
 * Shows a permission request and keeps the allowing buttons disabled until the marker below the
 * asked action has been seen. PermissionSheet only keys the form by id, and RequestForm does the
 * rest. Allowing runs through allow, which may ask for confirmation first, and ends in onDecide.
 * Refusing calls onDecide directly and needs no reading, so it is held back only by busy.
 */
import { useRef } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { Button, type ButtonProps } from '#ui/kit/Button.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { RevealedText } from '#ui/texts/RevealedText.tsx'
import { AskedAction } from './AskedAction.tsx'
import type { PermissionDecision, PermissionRequest } from './asks.ts'
import { MoreBelow } from './MoreBelow.tsx'
import own from './PermissionSheet.module.css'
import styles from './request.module.css'

interface Props {
  /** Another request is another form: nothing that was read or asked about one counts for the next. */
  id: string
  request: PermissionRequest
  /** Why the last answer didn't arrive. */
  error?: string
  /** Where leave can be given for this one time only. */
  onlyOnce?: boolean
  /** What the button for that says, translated. */
  allowText?: string
  busy?: boolean
  onDecide: (decision: PermissionDecision) => void
}

/** The assistant wants to do something that needs the user's leave. It is given only by who has seen all of it. */
export const PermissionSheet = (props: Props) => <RequestForm key={props.id} {...props} />

function RequestForm({ request, error, onlyOnce, allowText, busy, onDecide }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  // Points at an empty element right after the asked action. Coming into view there stands for
  // having read everything above it, so whatever must be read before leave is given has to be
  // drawn before that element.
  const end = useRef<HTMLDivElement>(null)
  const isRead = useSeenOnce(end)
  const { title, toolName, risk, outsideWorkspace } = request
  const name = title || toolName || tr('操作确认')
  // Comparing with true keeps this a plain boolean even when outsideWorkspace is missing. For
  // data-risk a false is turned into undefined, because React would otherwise write the attribute
  // out as "false".
  const isRisky = risk === 'high' || outsideWorkspace === true

  const allow = async (scope: PermissionDecision['scope']) => {
    // The tests run in order, so the dialog opens only for scope always on a risky request: once
    // and session pass at the first one, and always on a request without risk passes at the
    // second. If the user declines, nothing is decided and the form stays as it was.
    const isMeant =
      scope !== 'always' ||
      !isRisky ||
      (await confirm({
        title: tr('真的总是允许？'),
        message: tr('这类操作有风险。以后助理会直接执行，不再问你。'),
        confirmText: tr('总是允许'),
        danger: true,
      }))
    if (isMeant) onDecide({ behavior: 'allow', scope })
  }
  // Builds the allowing buttons only, since these alone wait for isRead.
  const choice = (label: string, scope: PermissionDecision['scope'], kind: ButtonProps['kind']) => (
    <Button
      kind={kind}
      disabled={!isRead || busy}
      onMouseDown={preventButtonFocusSteal}
      onClick={() => void allow(scope)}
    >
      {label}
    </Button>
  )
  return (
    <section ref={ignoreEarlyTaps} className={styles.request} aria-label={name}>
      <div className={styles.content}>
        <h2 className={styles.title} data-risk={isRisky || undefined}>
          {isRisky && <Icon name="warn" size={20} full />}
          <span className={own.text}>
            <RevealedText text={name} />
          </span>
        </h2>
        <AskedAction {...request} />
        <div ref={end} className={styles.end} />
        {!onlyOnce && <p className={styles.hint}>{tr('任务会一直等你回应,不会超时;也可随时停止任务。')}</p>}
        {!isRead && <MoreBelow />}
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      <div ref={keepFree} className={styles.choices}>
        <Button
          disabled={busy}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => onDecide({ behavior: 'deny', scope: 'once' })}
        >
          {tr('拒绝')}
        </Button>
        {choice(allowText ?? tr('允许一次'), 'once', 'primary')}
        {!onlyOnce && choice(tr('本次会话允许'), 'session', 'text')}
        {!onlyOnce && choice(tr('总是允许'), 'always', 'text')}
      </div>
    </section>
  )
}
