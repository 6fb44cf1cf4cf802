/*
 * Offers a contact card to the recipients that can take one and leaves choosing and sending to
 * ForwardTargetPicker. The source is only the username, so it is the same at each try and there is
 * always something to send.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Close } from '#ui/layers/Over.tsx'
import type { RecipientTarget } from '../picker/recipients.ts'
import { useRecipients } from '../picker/useRecipients.ts'
import { ForwardTargetPicker } from './ForwardTargetPicker.tsx'

/** A contact card is for people. */
const takesCards: readonly RecipientTarget['kind'][] = ['contact', 'direct', 'group', 'self']

interface Props {
  ctl: MultiNodeController
  /** Whose card it is. */
  username: string
  onClose: Close
}

/** Sends somebody's contact card to others. */
export function ShareContactSheet({ ctl, onClose, username }: Props) {
  const tr = useTr()
  const { distinctNameOf } = useContactNameResolver(ctl)
  const recipients = useRecipients(ctl)
  // Filters the items first and then drops the sections left without any. The rest of recipients
  // is passed on unchanged, as the picker needs its other fields.
  const sections = recipients.sections
    .map((section) => ({ ...section, items: section.items.filter(({ kind }) => takesCards.includes(kind)) }))
    .filter(({ items }) => items.length > 0)
  return (
    <ForwardTargetPicker
      ctl={ctl}
      title={`${tr('分享名片')} · ${distinctNameOf(username)}`}
      searchHint={tr('搜索联系人')}
      recipients={{ ...recipients, sections }}
      sourceNow={() => ({ kind: 'contact', username })}
      isHeld
      onClose={onClose}
    />
  )
}
