/*
 * Shows the model of a computer's assistant in a row and opens a sheet to change it. An
 * AssistantModels store reads the current and the offered models; they become cards, which the
 * sheet lists and hands back by key. A choice goes from the sheet to pick and on to the store, and
 * the sheet closes only when the latest choice has succeeded. The row shows one state at a time:
 * offline first, then an error, then loading, then the model.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { findModel, type HostedModel } from '#shared/models/hostedModels.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { ModelPickerSheet } from '../models/ModelPickerSheet.tsx'
import { type ModelCard, toModelCard } from '../models/modelCards.ts'
import { recentModelsKey } from '../models/recentModels.ts'
import { type AssistantModel, AssistantModels, type OfferedModel } from './AssistantModels.ts'

/**
 * JSON keeps the two parts apart whatever they contain: "own" and "mill" give ["own","mill"], and
 * no separator inside a name can make two models share a key.
 */
const keyOf = ({ model, providerId }: AssistantModel) => JSON.stringify([providerId, model])

const modelsOf = ({ balance, hostedModels }: MultiNodeController) => ({ balance, hostedModels })

interface Props {
  ctl: MultiNodeController
  device: string
  isOnline: boolean
}

/** The model with which the assistant of a computer answers. */
export function AssistantModelSettings({ ctl, device, isOnline }: Props) {
  const tr = useTr()
  // Made once for each mount, with the ctl and device of the first render.
  const [models] = useState(() => new AssistantModels(ctl, device))
  const { current, error, isLoaded, offered } = useStore(models)
  const { balance, hostedModels } = useController(ctl, modelsOf)
  const recentScope = useController(ctl, (ctl) => recentModelsKey(ctl, device, 'workspace'))
  const picking = useOver()
  const [isSaving, setIsSaving] = useState(false)
  // A ref, because pick compares it after waiting: state captured by the closure would still be
  // that of the render in which the click happened.
  const saving = useRef<{ key: string }>(undefined)
  useEffect(() => {
    // Runs on mount and again whenever the computer comes online; an offline computer isn't asked.
    if (isOnline) void models.refresh()
  }, [models, isOnline])
  useRetries(isOnline && error !== '', models.refresh)

  const cardOf = ({ hosted, label, model, providerId }: OfferedModel): ModelCard => {
    const key = keyOf({ providerId, model })
    if (hosted) {
      // Later parts win: first what the catalogue knows, then what the computer tells, then the id
      // and label of the offer. A model missing from the catalogue just adds nothing.
      const known: HostedModel = { ...findModel(hostedModels, model), ...hosted, id: model, label }
      return { ...toModelCard(known), id: model, key }
    }
    const group = tr('这台电脑的本地模型')
    return { key, id: `${providerId}::${model}`, label, group, searchExtra: `${providerId} ${model}` }
  }
  // Hosted models count as 0 and local ones as 1, so [local, hosted] becomes [hosted, local]. The
  // sort is stable, which keeps the computer's order within both groups, and works on a copy
  // because the list belongs to the store.
  const sorted = [...offered].sort((a, b) => Number(!a.hosted) - Number(!b.hosted))
  const items = sorted.map(cardOf)
  // Stays undefined when the current model isn't offered; the row then shows its bare name and the
  // sheet gets it as a ghost.
  const card = current && items.find(({ key }) => key === keyOf(current))

  const pick = async (key: string, close: Close) => {
    const wanted = offered.find((one) => keyOf(one) === key)
    // A second click on the model being saved is dropped, but another model may overtake it: with
    // A, B, A all three are sent, since B is the one under way at the third click.
    if (!wanted || saving.current?.key === key) return false
    const choice = { key }
    // A new object for each choice, compared by identity below, so that an earlier choice of the
    // same model isn't taken for this one.
    saving.current = choice
    setIsSaving(true)
    // Both outcomes become a value: undefined for success, otherwise the text of the error.
    const failure = await models.choose(wanted).then(() => undefined, errorMessage)
    // Only the last choice counts.
    if (saving.current !== choice) return false
    // Reached by the latest choice alone; an overtaken one leaves the row disabled and the sheet
    // open.
    saving.current = undefined
    setIsSaving(false)
    if (failure === undefined) close()
    else showToast(tr(failure))
    return failure === undefined
  }
  const value = card?.label ?? current?.model ?? tr('未设置')
  return (
    <Section title={tr('设置')}>
      <Card>
        {!isOnline ? (
          <Row title={tr('设备离线，请连接后重试')} />
        ) : error ? (
          <Row
            title={tr(error)}
            action={
              <Button size="small" onClick={() => void models.refresh()}>
                {tr('重试')}
              </Button>
            }
          />
        ) : !isLoaded ? (
          <Row title={tr('读取中…')} />
        ) : (
          <Row
            title={tr('模型')}
            value={value}
            short
            disabled={isSaving}
            onClick={() => picking.open(true)}
          />
        )}
      </Card>
      <Opened over={picking}>
        {(_, close) => (
          <ModelPickerSheet
            items={items}
            currentKey={card?.key}
            ghost={
              current && !card ? { label: current.model, note: tr('正在用 · 不在可选列表里') } : undefined
            }
            balance={balance}
            recentScope={recentScope}
            hint={tr('只改这台设备的助理模型')}
            onPick={(key) => pick(key, close)}
            onClose={close}
          />
        )}
      </Opened>
    </Section>
  )
}
