import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { useOpenLayer } from '#ui/layers/openLayers.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useStore } from '#ui/useStore.ts'
import type { PetStore } from '../PetStore.ts'
import { builtinPetChoices, builtinPetImages, type PetSize } from '../pets.ts'
import { PetChoice } from './PetChoice.tsx'
import { PetPreview } from './PetPreview.tsx'
import styles from './settings.module.css'

interface Props {
  ctl: MultiNodeController
  store: PetStore
  onBack: () => void
}

/** Which pet, how large, and whether at all. */
export function PetSettingsPage({ ctl, store, onBack }: Props) {
  const tr = useTr()
  // The pet that is being chosen stands on the page already.
  useOpenLayer('menu')
  const { preferences, refreshFailed, refreshing, resources } = useStore(store)
  const [attempt, setAttempt] = useState(0)
  const { enabled, selectedId, size } = preferences
  const isReached = useController(ctl, ({ status }) => status === 'online')
  // What couldn't be synced without the relay is synced when that is back.
  useEffect(() => void store.refresh(ctl.httpAuth()), [ctl, store, isReached])
  const choose = (selectedId: string) => store.configure({ selectedId, enabled: true })
  const resize = (size: PetSize) => store.configure({ size: size === 'standard' ? undefined : size })
  const refresh = () => {
    setAttempt(attempt + 1)
    void store.refresh(ctl.httpAuth())
  }
  return (
    <CardsPage title={tr('桌宠')} onBack={onBack}>
      <CurrentPet ctl={ctl} store={store} attempt={attempt} />
      <Section>
        <Card>
          <Row
            title={tr('在 App 内显示桌宠')}
            control={<Switch checked={enabled} onChange={(enabled) => store.configure({ enabled })} />}
          />
        </Card>
      </Section>
      <Section title={tr('桌宠大小')}>
        <Segments<PetSize>
          label={tr('桌宠大小')}
          options={[
            { value: 'small', label: tr('小') },
            { value: 'standard', label: tr('标准') },
            { value: 'large', label: tr('大') },
          ]}
          value={size ?? 'standard'}
          onChange={resize}
        />
      </Section>
      <Section title={tr('预制桌宠')}>
        <div className={styles.grid}>
          {builtinPetChoices.map(({ id, key, name }) => (
            <PetChoice key={id} name={name} chosen={id === selectedId} onChoose={() => choose(id)}>
              {/* biome-ignore lint/plugin: it comes with the app. */}
              <img className={styles.picture} src={builtinPetImages(key).preview} alt="" />
            </PetChoice>
          ))}
        </div>
      </Section>
      <Section
        title={tr('我的桌宠')}
        note={
          <Button kind="text" size="pill" disabled={refreshing} onClick={refresh}>
            {tr(refreshing ? '同步中…' : '刷新')}
          </Button>
        }
      >
        <p className={styles.note}>
          {tr('电脑制作的桌宠会同步到此账号。首次使用需下载，缓存后电脑离线也可播放。')}
        </p>
        {refreshFailed && (
          <div className={styles.failure}>
            <Notice>{tr('暂时无法同步，已缓存的桌宠仍可使用。')}</Notice>
          </div>
        )}
        {resources.length > 0 ? (
          <div className={styles.grid}>
            {resources.map((pet) => (
              <PetChoice
                key={pet.id}
                name={pet.name}
                note={pet.sourceDeviceName || tr('电脑制作')}
                chosen={pet.id === selectedId}
                onChoose={() => choose(pet.id)}
              >
                <PetPreview ctl={ctl} scope={store.scope} pet={pet} attempt={attempt} />
              </PetChoice>
            ))}
          </div>
        ) : (
          <p className={styles.none}>{tr(refreshing ? '加载中…' : '还没有同步的自制桌宠')}</p>
        )}
      </Section>
    </CardsPage>
  )
}

function CurrentPet({ ctl, store, attempt }: { ctl: MultiNodeController; store: PetStore; attempt: number }) {
  const tr = useTr()
  const { preferences, resources } = useStore(store)
  const builtin = builtinPetChoices.find(({ id }) => id === preferences.selectedId)
  const pet = resources.find(({ id }) => id === preferences.selectedId)
  const name = builtin?.name ?? pet?.name
  return (
    <div className={styles.current}>
      {builtin ? (
        // biome-ignore lint/plugin: it comes with the app.
        <img className={styles.picture} src={builtinPetImages(builtin.key).preview} alt="" />
      ) : pet ? (
        <PetPreview ctl={ctl} scope={store.scope} pet={pet} attempt={attempt} />
      ) : (
        <span className={styles.picture}>
          <Icon name="smile" size={28} full />
        </span>
      )}
      <div>
        <p className={styles.caption}>{tr(name === undefined ? '桌宠加载失败' : '当前桌宠')}</p>
        {name !== undefined && <p className={styles.name}>{name}</p>}
      </div>
    </div>
  )
}
