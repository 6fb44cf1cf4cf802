/*
 * Shows the draft of the fusion settings and passes each change back to chat.fusion, which holds
 * the state. The sheet is visible while a draft exists, and dismissing it goes through
 * chat.fusion.close(). Candidates come from the hosted models or, when there are none, from the
 * options of the computer.
 */
import { ModelBadges } from '#hosts/models/ModelBadges.tsx'
import { type ModelCard, toModelCard } from '#hosts/models/modelCards.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { useDismissal } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { type FusionPick, fusionModelKey } from '../session/FusionSettings.ts'
import styles from './sheets.module.css'

/**
 * The order matters: the value for n rounds must stand at index n - 1, since maxRounds picks its
 * segment by position. With maxRounds 3, rounds[2] is '3'.
 */
const rounds = ['1', '2', '3', '4', '5'] as const
/**
 * Falling short of this only shows a warning while fusion is enabled; the sheet can still be
 * closed.
 */
const fewestModels = 2
/**
 * The texts below name the limits 2 and 3 in words of their own, so they must be changed together
 * with these numbers.
 */
const mostModels = 3

/** Which models deliberate before the assistant answers. What was changed is saved when it closes. */
export function FusionSettingsSheet({
  ctl,
  chat,
}: {
  ctl: MultiNodeController
  chat: ConversationCoordinator
}) {
  const tr = useTr()
  const { draft, localOptions } = useStore(chat.fusion)
  const hosted = useController(ctl, ({ hostedModels }) => hostedModels)
  // The sheet has no save button. Its dismissal calls close() on the settings without waiting for
  // the result.
  const close = useDismissal(() => void chat.fusion.close())
  // No draft means that the sheet is closed. The return has to stay below the hooks, because React
  // needs them called in the same order on every render.
  if (!draft) return null
  const { enabled, models, maxRounds } = draft
  // Choices are compared by key, since a pick built here is a different object from the one in the
  // draft even when both mean the same model.
  const chosen = new Set(models.map(fusionModelKey))
  // One hosted model is enough to replace the local options entirely; the two are not mixed. Local
  // options have no card and so show no badges.
  const candidates: { pick: FusionPick; card?: ModelCard }[] =
    hosted.length > 0
      ? hosted.map((model) => ({ pick: { model: model.id, label: model.label }, card: toModelCard(model) }))
      : localOptions.map((pick) => ({ pick }))
  return (
    <Sheet
      title={tr('Quorvane 融合商议')}
      close={close}
      tall
      foot={
        enabled &&
        models.length < fewestModels && <Notice tone="warning">{tr('至少选择 2 个模型才会生效。')}</Notice>
      }
    >
      <p className={styles.note}>
        {tr(
          '发送后先由参选模型商议出共识，再交给主模型执行。更准，但更慢、多倍消耗。选 3 个时第 3 个担任质疑者。',
        )}
      </p>
      <div className={styles.parts}>
        <div className={styles.rows}>
          <Row
            icon="overlap"
            title={tr('启用商议')}
            note={tr(enabled ? '已启用' : '已停用')}
            control={<Switch checked={enabled} onChange={chat.fusion.setEnabled} />}
          />
        </div>
        <Section title={tr('辩论轮上限')}>
          <Segments
            label={tr('辩论轮上限')}
            options={rounds.map((value) => ({ value, label: value }))}
            value={rounds[maxRounds - 1]!}
            onChange={(value) => chat.fusion.setMaxRounds(Number(value))}
          />
        </Section>
        <Section title={tr('参选模型（2-3）')} note={`${models.length}/${mostModels}`}>
          {candidates.length === 0 && <p className={styles.note}>{tr('当前没有可参选的模型。')}</p>}
          <div className={styles.rows}>
            {candidates.map(({ pick, card }) => {
              // The same key serves as the React key and as the test for being chosen, so it must
              // differ between candidates.
              const key = fusionModelKey(pick)
              const isChosen = chosen.has(key)
              // Only rows that are not chosen get locked. With three chosen, a fourth is disabled,
              // while the three stay clickable so that one can be given up.
              const isFull = !isChosen && chosen.size >= mostModels
              return (
                <Row
                  key={key}
                  title={
                    <span className={styles.model}>
                      {pick.label || pick.model}
                      {card && <ModelBadges card={card} showFree />}
                    </span>
                  }
                  selected={isChosen}
                  disabled={isFull}
                  tooltip={isFull ? tr('最多 3 个') : undefined}
                  onClick={() => chat.fusion.toggle(pick)}
                />
              )
            })}
          </div>
        </Section>
      </div>
    </Sheet>
  )
}
