import type { RefObject } from 'react'
import type { ComposerField } from '#composer/composerText.ts'
import { useSkillPackageMenu } from '#composer/useSkillPackageMenu.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

interface Options {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
  /** Nothing can be typed at the moment. */
  isOff: boolean
}

/** The "@" menu with the skill packages that the conversation's assistant may use. */
export function useSkillPackages({ ctl, chat, field, isOff }: Options) {
  const { host, world, id: sessionId, isPhone, account, hostScope } = chat.binding
  const value = useStore(chat.draft, ({ text }) => text)
  const colleagueId = useStore(chat.transcript, ({ record }) => record?.colleagueId)
  return useSkillPackageMenu({
    value,
    onChange: (text) => chat.draft.write(text),
    inputRef: field,
    scopeKey: JSON.stringify([account, hostScope, sessionId, world, colleagueId]),
    enabled: host !== undefined && !isOff && !isPhone,
    load: () => ctl.skillsListPackages({ world, sessionId, ...(colleagueId && { colleagueId }) }, host),
  })
}
