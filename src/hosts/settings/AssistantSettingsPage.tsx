/*
 * Shows the settings of one host's assistant: a row for its skills, a button to remove it if the
 * caller gives one, and one of three panes picked by a tab. The ask function, the persona and the
 * answer about the skills are made once per mount and handed down from here. Reach is followed
 * here, too, and passed on, since the panes load when it becomes there. A pane that isn't picked
 * is unmounted and loses its own state, while the persona outlives a change of tabs.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { signInKey } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useStore } from '#ui/useStore.ts'
import { type AskAssistant, AssistantAnswer } from './AssistantAnswer.ts'
import { personaOf } from './AssistantPersona.ts'
import styles from './AssistantSettingsPage.module.css'
import { countAssistantSkills } from './assistantRecords.ts'
import { ChannelsPane } from './ChannelsPane.tsx'
import { MemoryPane } from './MemoryPane.tsx'
import { PersonaPane } from './PersonaPane.tsx'

interface Props {
  /** For an assistant in the cloud the controller that speaks to it. */
  ctl: MultiNodeController
  /** The computer whose assistant is meant. */
  host: string
  onBack: () => void
  onSkills: () => void
  /** Removes an assistant in the cloud; there is none on a computer. */
  onUnregisterCloud?: () => void
}

type Tab = 'memory' | 'persona' | 'channels'

/** What the assistant of one computer remembers, who it is and where it can be reached. */
export function AssistantSettingsPage(props: Props) {
  const signIn = useController(props.ctl, signInKey)
  // A change of sign-in or host mounts everything anew. Without the key the state below would go
  // on speaking to the computer it was made for.
  return <SettingsOfHost key={`${signIn} ${props.host}`} {...props} />
}

function SettingsOfHost({ ctl, host, onBack, onSkills, onUnregisterCloud }: Props) {
  const tr = useTr()
  const [tab, setTab] = useState<Tab>('memory')
  // The initializer runs once per mount, so renders share the same objects and effects that depend
  // on them don't run again.
  const [{ ask, persona, skills }] = useState(() => {
    const ask: AskAssistant = computerOf(ctl, host).command
    return {
      ask,
      persona: personaOf(ctl, host),
      skills: new AssistantAnswer(() => ask('skills.list', {}).then(countAssistantSkills)),
    }
  })
  // Nothing until an answer has come. The row treats that like 0 and shows the words about the
  // shop without a number.
  const count = useStore(skills, ({ value }) => value)
  const reach = useController(ctl, (ctl) => ctl.reachOf(host))
  // Runs at the first render and whenever reach changes, so a computer that comes back is asked
  // again.
  useEffect(() => {
    if (reach === 'there') void skills.load()
  }, [skills, reach])
  return (
    <div className={styles.page}>
      <PageHeader title={tr('助理设置')} onBack={onBack} />
      <div className={styles.content}>
        {onUnregisterCloud && (
          <Button kind="danger" wide onClick={onUnregisterCloud}>
            {tr('注销云 Nimbra')}
          </Button>
        )}
        <Card>
          <Row
            icon="puzzle"
            title={tr('技能')}
            note={count ? fillPlaceholders(tr('已装 {n} 个 · 逛技能商店'), { n: count }) : tr('逛技能商店')}
            onClick={onSkills}
          />
        </Card>
        <Segments<Tab>
          label={tr('助理设置')}
          value={tab}
          onChange={setTab}
          options={[
            { value: 'memory', label: tr('记忆') },
            { value: 'persona', label: tr('人格') },
            { value: 'channels', label: tr('通道') },
          ]}
        />
        {tab === 'memory' && <MemoryPane ask={ask} reach={reach} />}
        {tab === 'persona' && <PersonaPane persona={persona} reach={reach} />}
        {tab === 'channels' && <ChannelsPane ask={ask} reach={reach} />}
      </div>
    </div>
  )
}
