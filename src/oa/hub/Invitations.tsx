/*
 * Shows a card for each organisation that invites the user and passes the answer on to the shared
 * `Joining` store. The list comes from that store, so a card goes away when a refresh no longer
 * brings its invitation. Each card remembers by itself which answer is under way.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { counted } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './Invitations.module.css'
import { joiningFor, type OaInvitation } from './Joining.ts'

interface Props {
  ctl: MultiNodeController
  say: (text: string) => void
}

/** Organisations that wait for the user's answer. */
export function Invitations({ ctl, say }: Props) {
  const joining = useController(ctl, joiningFor)
  const { invitations } = useStore(joining)
  return invitations.map((invitation) => (
    <Invitation
      key={invitation.org}
      invitation={invitation}
      onAnswer={async (accept) => {
        // `respond` also reads the invitations and organisations anew, so by the time it returns
        // the list may already lack this one.
        const outcome = await joining.respond(invitation, accept)
        // No outcome means that there is nothing to tell, and `say` is left alone.
        if (outcome) say(outcome)
      }}
    />
  ))
}

interface InvitationProps {
  invitation: OaInvitation
  onAnswer: (accept: boolean) => Promise<void>
}

function Invitation({ invitation, onAnswer }: InvitationProps) {
  const tr = useTr()
  // Undefined while no answer is under way, otherwise the answer given. False means declined, so
  // tests have to compare with undefined and not rely on truthiness.
  const [answer, setAnswer] = useState<boolean>()
  const { invitedBy, memberCount, orgName } = invitation
  const inviter = invitedBy.realName || invitedBy.username
  const give = (accept: boolean) => async () => {
    // Lets one answer through at a time; a tap on either button while the request runs does
    // nothing.
    if (answer !== undefined) return
    setAnswer(accept)
    await onAnswer(accept)
    // Frees both buttons again, so that after a failure the user can answer once more on the same
    // card.
    setAnswer(undefined)
  }
  return (
    <section className={styles.place} aria-label={orgName} ref={ignoreEarlyTaps}>
      <Card>
        <div className={styles.invitation}>
          <Avatar name={inviter} account={invitedBy.username} size={40} />
          <div className={styles.words}>
            <span className={styles.inviter}>
              {inviter} {tr('邀请你加入')}
            </span>
            <span className={styles.org}>
              <strong>{orgName}</strong>
              <small>{counted(memberCount, tr('人'))}</small>
            </span>
          </div>
        </div>
        <div className={styles.answers}>
          <Button busy={answer === false} disabled={answer === true} onClick={give(false)}>
            {tr('婉拒')}
          </Button>
          <Button kind="primary" busy={answer === true} disabled={answer === false} onClick={give(true)}>
            {tr('加入')}
          </Button>
        </div>
      </Card>
    </section>
  )
}
