import { type ComponentProps, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import { SkillsManager } from '../skills/SkillsManager.tsx'
import { AssistantSettingsPage } from './AssistantSettingsPage.tsx'

type Props = Omit<ComponentProps<typeof AssistantSettingsPage>, 'onSkills'>

/** The settings of an assistant over whatever opened them, and its skills, from which Back leads to them again. */
export function AssistantPages(props: Props) {
  const tr = useTr()
  const [isAtSkills, setAtSkills] = useState(false)
  const leaveSkills = () => setAtSkills(false)
  return (
    <OverDialog
      label={isAtSkills ? tr('管理技能') : tr('助理设置')}
      close={isAtSkills ? leaveSkills : props.onBack}
    >
      {isAtSkills ? (
        <SkillsManager ctl={props.ctl} world="workspace" hostDevice={props.host} onBack={leaveSkills} />
      ) : (
        <AssistantSettingsPage {...props} onSkills={() => setAtSkills(true)} />
      )}
    </OverDialog>
  )
}
