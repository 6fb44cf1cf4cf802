import { createContext } from 'react'
import type { ChatRecordBody } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'

/** Opens a record that lies in the one around a message; messages of the thread have none around them. */
export const RecordContext = createContext<
  ((inner: { message: ImMessage; record: ChatRecordBody }) => void) | undefined
>(undefined)
