import { type ComponentProps, useState } from 'react'
import { SkillsManager } from '../skills/SkillsManager.tsx'
import { AssistantSettingsPage } from './AssistantSettingsPage.tsx'

type Props = Omit<ComponentProps<typeof AssistantSettingsPage>, 'onSkills'>

/** The settings of an assistant, and its skills, from which Back leads to them again. */
export function AssistantPages(props: Props) {
  const [isAtSkills, setAtSkills] = useState(false)
  return isAtSkills ? (
    <SkillsManager
      ctl={props.ctl}
      world="workspace"
      hostDevice={props.host}
      onBack={() => setAtSkills(false)}
    />
  ) : (
    <AssistantSettingsPage {...props} onSkills={() => setAtSkills(true)} />
  )
}
