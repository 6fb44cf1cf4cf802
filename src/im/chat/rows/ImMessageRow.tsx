import type { ComponentType } from 'react'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useController } from '#relay/useController.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useStore } from '#ui/useStore.ts'
import type { BackgroundWorkGroup } from '../../data/live/tasks/backgroundWork.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import { BlockedLine, SystemLine, WithdrawnLine } from './Lines.tsx'
import { type RowKind, rowKind } from './rowKind.ts'
import { SpokenRow } from './SpokenRow.tsx'

export interface RowProps {
  message: ImMessage
  /** All pictures of a folded stack, of which the message is the first. */
  stack?: readonly ImMessage[]
  /** What the AI that wrote it does in the background. */
  work?: BackgroundWorkGroup | undefined
  /** The Tab key comes into the thread here. */
  isKeyEntry?: boolean
}

const rows: { [Kind in RowKind]: ComponentType<RowProps> } = {
  system: SystemLine,
  withdrawn: WithdrawnLine,
  blocked: BlockedLine,
  message: SpokenRow,
}

/** One message of a chat. */
export function ImMessageRow(props: RowProps) {
  const { message } = props
  const { ctl, messaging } = useIm()
  const conv = useConv()
  const contacts = useController(ctl, contactsFor)
  const isBlocked = useStore(contacts, ({ blocked }) => blocked.has(normalizeAccount(message.sender)))
  const kind = rowKind(message, { conv, me: messaging.signIn.me, isBlocked })
  const Row = kind && rows[kind]
  return Row && <Row {...props} />
}
