import type { ImMessage } from '#shared/im/messages.ts'

const notices: ReadonlySet<string> = new Set(['revoke', 'revoked', 'system'])

/** Whether anything can be done with a message, alone or together with others. */
export const isSelectable = ({ local, type }: Pick<ImMessage, 'local' | 'type'>) =>
  !local && !notices.has(type)
