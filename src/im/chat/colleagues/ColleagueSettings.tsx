/*
 * Lets an owner pick the model of an AI colleague's own conversation. The row combines the models
 * loaded for the host and session with the hosted ones, and colleagueModelChoice turns them into
 * label, items and current key. A pick closes the sheet, saves through the controller and
 * registers the save with the sender, so that the group's next message can wait for it. Failures
 * come back as a notice.
 */
import { useBalance } from '#account/credits/useBalance.ts'
import { ModelBadges } from '#hosts/models/ModelBadges.tsx'
import { ModelPickerSheet } from '#hosts/models/ModelPickerSheet.tsx'
import { recentModelsKey } from '#hosts/models/recentModels.ts'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Skeleton } from '#ui/kit/Skeleton.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { colleagueModelsFor } from '../../data/live/cards/ColleagueModels.ts'
import { useIm } from '../../Im.ts'
import styles from './ColleagueGroupSheet.module.css'
import { colleagueModelChoice, readModelKey } from './colleagueModel.ts'

interface Props {
  name: string
  host: string
  sessionId: string
  /** The group whose next message waits for a new choice. */
  conv: string
}

const modelsOf = ({ hostedModels, hostedWithheld }: MultiNodeController) => ({
  hostedModels,
  hostedWithheld,
})

/**
 * Runs during render, where an exception would take the whole sheet down. Undefined instead lets
 * the row fall back to the global model.
 */
function sessionModelOf(ctl: MultiNodeController, scope: { host: string; sessionId: string }) {
  try {
    return ctl.getSessionModel(scope)
  } catch {
    // An assistant in the cloud that isn't found yet, or has gone.
  }
}

/** What the owner of an AI colleague sets for its own conversation, once it has one. */
export const ColleagueSettings = ({
  sessionId,
  ...props
}: Omit<Props, 'sessionId'> & { sessionId?: string }) =>
  sessionId && <ColleagueModelRow sessionId={sessionId} {...props} />

/**
 * Kept apart from ColleagueSettings, which renders nothing without a session id, so that these
 * hooks run only when there is a session to ask about.
 */
function ColleagueModelRow({ conv, host, name, sessionId }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const picking = useOver()
  const models = useController(ctl, colleagueModelsFor)(host, sessionId)
  const { error, globalModel, isLoaded, localModels } = useStore(models)
  const balance = useBalance(ctl)
  const { hostedModels, hostedWithheld } = useController(ctl, modelsOf)
  const scope = { host, sessionId }
  const sessionModel = useController(ctl, (ctl) => sessionModelOf(ctl, scope))
  const recentScope = useController(ctl, (ctl) => recentModelsKey(ctl, host, 'code'))
  // The session's own model goes before the global one: with "a" set for the session and "b"
  // globally, "a" is marked as current.
  const { card, currentKey, ghost, items, label } = colleagueModelChoice(
    {
      current: sessionModel ?? globalModel,
      hosted: hostedModels,
      withheld: hostedWithheld,
      local: localModels,
    },
    tr,
  )

  // Resolves to whether the choice holds. Picking the current key again saves nothing and gives
  // true, or false while an earlier save is pending. It does save if the key is current only
  // through the global model, because the session has no model of its own yet, or if the last save
  // left an error.
  const selectColleagueModel = async (key: string) => {
    try {
      // After a lost answer nobody knows which one the computer has.
      if (key === currentKey && sessionModel && !ctl.sessionModelError(scope))
        return !ctl.sessionModelPending(scope)
      const save = ctl.selectSessionModel(scope, readModelKey(key))
      // Must come before the await: registered afterwards, a message sent in the meantime wouldn't
      // know of the save. The JSON makes one string of the pair, such as ["mac","s"], which no
      // other pair can produce.
      messaging.sending.trackGroupModelSave(conv, save, JSON.stringify([host, sessionId]))
      await save
      return true
    } catch (failure) {
      // Reached both by a throw before the save starts and by a save that is rejected. The models
      // are then loaded again without waiting, so the caller gets its false right away.
      messaging.notice.showImNotice(tr(errorMessage(failure)))
      void models.loadColleagueModels()
      return false
    }
  }
  // Error and loaded models are tested separately, so a list that is loaded stays usable below an
  // error. The skeleton shows only when there is neither.
  return (
    <Section title={tr('她的设置')}>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      {!error && !isLoaded && <Waiting />}
      {isLoaded && (
        <Card>
          <Row
            title={tr('模型')}
            note={tr('钉她的本体会话')}
            value={
              <span className={styles.model}>
                {label}
                {card && <ModelBadges card={card} showFree />}
              </span>
            }
            onClick={() => picking.open(true)}
          />
        </Card>
      )}
      <Opened over={picking}>
        {(_, close) => (
          <ModelPickerSheet
            items={items}
            currentKey={currentKey}
            ghost={ghost}
            balance={balance}
            flatTitle={tr('官方')}
            recentScope={recentScope}
            hint={fillPlaceholders(tr('只改「{name}」的模型'), { name })}
            onPick={(key) => {
              // Closes before saving, so a slow computer doesn't hold the sheet open; a failure
              // therefore has to be told by a notice.
              close()
              return selectColleagueModel(key)
            }}
            onClose={close}
          />
        )}
      </Opened>
    </Section>
  )
}

/**
 * The bars carry no text, so the status role and label are what a screen reader gets. The
 * colleague sheet uses it too while its card loads.
 */
export function Waiting() {
  const tr = useTr()
  return (
    <div role="status" aria-label={tr('读取中…')} className={styles.waiting}>
      <Skeleton width="40%" height={14} />
      <Skeleton width="80%" height={14} />
      <Skeleton width="64%" height={14} />
    </div>
  )
}
