/*
 * Lets the user switch knowledge bases on for a colleague and pick among those of the chosen
 * computer. The switch and the picks live in the ProfileDraft, while useLibraries supplies the
 * rows and the reading error. The chips combine both: libraries that exist, and picked ids that no
 * longer do.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './ColleagueEditor.module.css'
import type { ProfileDraft } from './ProfileDraft.ts'
import { useLibraries } from './useLibraries.ts'

interface Props {
  ctl: MultiNodeController
  draft: ProfileDraft
  /** The colleague's computer answers. */
  isThere: boolean
}

/** In which knowledge bases a colleague looks things up. */
export function KnowledgeChoice({ ctl, draft, isThere }: Props) {
  const tr = useTr()
  // Switching off hides the chips but leaves kbIds alone, so switching on again brings the picks
  // back. Saving while it is off sends an empty list.
  const { host, kbIds, usesKnowledge } = useStore(draft)
  const { error, rows } = useLibraries(ctl, host, usesKnowledge, isThere)
  // Computed only from a list read without error, or a failed read would make picks look deleted.
  // With a and b picked and only a listed, b gets a chip whose press removes it.
  const gone = rows && !error ? [...kbIds].filter((id) => !rows.some((library) => library.id === id)) : []
  return (
    <Section title={tr('能力与资源')}>
      <Card>
        <Row
          title={tr('挂载知识库')}
          note={tr('回答时可检索所选库,群聊私聊都生效;不开则完全不接入')}
          control={
            <Switch checked={usesKnowledge} onChange={(usesKnowledge) => draft.edit({ usesKnowledge })} />
          }
        />
      </Card>
      {usesKnowledge && (
        <div className={styles.chips}>
          {!rows && <p>{tr('正在读取那台电脑上的知识库…')}</p>}
          {error && <p>{tr(error)}</p>}
          {rows?.map(({ id, name }) => (
            <Chip key={id} selected={kbIds.has(id)} onClick={() => draft.toggleKnowledge(id)}>
              {name}
            </Chip>
          ))}
          {rows?.length === 0 && !error && <p>{tr('那台电脑上还没有知识库 —— 去「我的 · 知识库」建一座')}</p>}
          {gone.map((id) => (
            <Chip key={id} onClick={() => draft.toggleKnowledge(id)}>
              {tr('已删除的库')} ✕
            </Chip>
          ))}
        </div>
      )}
    </Section>
  )
}
