/*
 * Shows the page where the user picks the own position or a place around it. One `PlacePicker`
 * holds the state for as long as the component lives; the page draws its view and hands taps,
 * typing and searches back to it. Looking starts on mount, and whenever the page is seen again the
 * picker may renew it. `confirm` can outlast the page, so the way out matters: cancelling stops
 * the picker, while merely leaving lets a place that is being sent go on.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { mayLocate } from '#platform/plugins/geolocation.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useStore } from '#ui/useStore.ts'
import { acquireLocation } from '../fix/acquireLocation.ts'
import { LocationSettings } from '../settings/LocationSettings.tsx'
import { distanceText, geoService } from './geoPlaces.ts'
import styles from './LocationPicker.module.css'
import { LocationStatus } from './LocationStatus.tsx'
import { canPick, type LocationPick, type PickerView, PlacePicker, placesOf } from './PlacePicker.ts'
import { PlaceSketch } from './PlaceSketch.tsx'

interface Props {
  ctl: LateController
  onPick: (place: LocationPick) => void
  onCancel: Close
  /** What the button at the top does with the place; it sends it unless told otherwise. */
  confirmLabel?: string
  /** A small map goes along. */
  includeThumbnail?: boolean
}

/**
 * Keyed by the code in `failure`. A code without an entry, such as `location-unavailable`, gets
 * the general text of `failureText`.
 */
const failureTexts: Record<string, string> = {
  'location-inconsistent': '定位结果不一致，请重新定位',
  'location-permission-denied': '没有定位权限,去系统设置里打开',
}

const failureText = (failure: string) => failureTexts[failure] ?? '暂时没有获取到足够准确的新位置，请重试'

/** Finds out where the phone is from the moment it opens, and has the user choose that or a place around. */
export function LocationPicker({ ctl, onPick, onCancel, confirmLabel, includeThumbnail = true }: Props) {
  const tr = useTr()
  // Made by the initialiser so that renders share one picker; a `ctl` that changes later doesn't
  // reach it.
  const [picker] = useState(
    () =>
      new PlacePicker({
        clock: systemClock,
        geo: geoService(ctl),
        acquire: acquireLocation,
        isAllowed: mayLocate,
      }),
  )
  const view = useStore(picker)
  // Only what is sent goes on without its page.
  const leave = useEffectEvent(confirmLabel ? picker.stopAcquisition : picker.leave)
  useEffect(() => {
    void picker.locate()
    const stop = onPageSeen(() => void picker.renew())
    // The listener goes first, so that seeing the page again can't wake a picker that has been
    // left.
    return () => {
      stop()
      leave()
    }
  }, [picker])
  // `lack` is set when places around can't be had. The search field then stays only while it holds
  // text, so that the text can still be cleared.
  const { failure, isPicking, locating: isLocating, isDescribing, lack, nearby, search } = view
  const confirm = async () => {
    const place = await picker.pick(tr('我的位置'), includeThumbnail)
    // Read anew, because `view` still belongs to the render from before the wait.
    const { failure } = picker.snapshot()
    // An open page shows the failure in its notice; once it is gone, only a toast can tell.
    // Without a place or a failure, as after a cancel, nothing happens.
    if (place) onPick(place)
    else if (failure !== undefined && picker.hasLeft) showToast(tr(failureText(failure)))
  }
  return (
    <OverDialog label={tr('位置')} close={onCancel}>
      <div className={styles.page}>
        <CardsPage
          title={tr('位置')}
          onBack={() => {
            // Has to happen here, as closing by itself ends in `leave`, which without a
            // `confirmLabel` lets a running send finish.
            picker.stopAcquisition()
            onCancel()
          }}
          closeLabel={tr('取消')}
          action={
            <Button kind="primary" size="pill" disabled={!canPick(view)} onClick={() => void confirm()}>
              {isPicking ? tr('发送中…') : (confirmLabel ?? tr('发送'))}
            </Button>
          }
        >
          <Section>
            <Card>
              {(isLocating || isDescribing || (failure === undefined && nearby.length > 0)) && (
                <PlaceSketch reading={view.reading} places={placesOf(view)} selected={view.selected} />
              )}
              <LocationStatus view={view} onLocate={() => void picker.locate()} />
              <LocationSettings />
            </Card>
            {failure !== undefined && (
              <div className={styles.notice}>
                <Notice tone="danger">{tr(failureText(failure))}</Notice>
              </div>
            )}
          </Section>
          {(!lack || search) && (
            <div className={styles.search} inert={failure !== undefined}>
              <SearchField
                value={search}
                onChange={picker.write}
                onApply={picker.searchFor}
                placeholder={tr('搜索附近地点')}
              />
            </div>
          )}
          <Places view={view} picker={picker} tr={tr} />
          {lack && failure === undefined && (
            <p className={styles.foot}>
              {tr(
                lack === 'unavailable'
                  ? '附近地点暂不可用,只能发当前坐标'
                  : '这里没有高德地图数据(只覆盖中国),附近地点搜不到,只能发当前坐标',
              )}
            </p>
          )}
        </CardsPage>
      </div>
    </OverDialog>
  )
}

/** The own position, unless it isn't known, and the places to choose from. */
function Places({ view, picker, tr }: { view: PickerView; picker: PlacePicker; tr: Translate }) {
  const { reading, failure, locating: isLocating, isDescribing, address, selected } = view
  const places = placesOf(view)
  // Rows are locked during a send too, so the choice can't change under it.
  const isOff = failure !== undefined || view.isPicking
  // Places still known after a failure stay in view, though disabled.
  if (failure !== undefined && places.length === 0) return null
  // Five decimals are about a metre. They stand in while the address is missing or empty.
  const coordinates = reading && `${reading.lat.toFixed(5)}, ${reading.lng.toFixed(5)}`
  // No `selected` means the own position, and `select()` without a place goes back to it. The tick
  // compares objects, so a place that merely looks the same doesn't get it.
  return (
    <Section>
      <Card>
        <Row
          icon="pin"
          title={tr('我的位置')}
          note={isLocating || isDescribing ? tr('定位中…') : address || coordinates}
          selected={!selected}
          disabled={!reading || isOff}
          onClick={() => picker.select()}
        />
        {places.map((place, index) => (
          <Row
            // biome-ignore lint/suspicious/noArrayIndexKey: two places may be told alike
            key={index}
            leading={<span className={styles.indent} />}
            title={place.name}
            note={[place.distance !== undefined && distanceText(place.distance), place.address]
              .filter(Boolean)
              .join(' · ')}
            selected={place === selected}
            disabled={isOff}
            onClick={() => picker.select(place)}
          />
        ))}
      </Card>
    </Section>
  )
}
