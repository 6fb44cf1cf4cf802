/*
 * Builds the skills page: it works out which host and world are meant, has a `SkillsOfHost` store
 * load them, and passes the result to the installed list or the store tab. The hosts, the props
 * and the user's choices give a `place`, and `place` with the account gives a `key`. An effect
 * calls `skills.show` when that key changes, and the store writes the same key into its view. View
 * data is used just while the two keys agree, so one host's skills do not appear under another's
 * name.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { HostLine } from './HostLine.tsx'
import { InstalledSkills } from './InstalledSkills.tsx'
import { SkillStore } from './SkillStore.tsx'
import styles from './SkillsManager.module.css'
import { SkillsOfHost } from './SkillsOfHost.ts'
import {
  defaultSkillDevice,
  type SkillHosts,
  skillHostChoices,
  skillPlace,
  skillPlaceKey,
} from './skillPlace.ts'
import type { SkillWorld } from './skillRecords.ts'
import { groupSkillRows } from './skillRows.ts'

interface Props {
  ctl: MultiNodeController
  /** Whose skills are meant, unless the user chooses otherwise. */
  world: SkillWorld
  /** The computer that the page is about, where its opener knows one. */
  hostDevice?: string
  /**
   * Used as the label while `hostDevice` is shown and the host list gives no name for it.
   */
  hostName?: string
  onBack: () => void
}

type Tab = 'installed' | 'store'

/**
 * Gathers the fields that decide on a place. `bound` is left out entirely when no cloud is bound,
 * so its presence can be tested.
 */
function hostsOf(ctl: MultiNodeController): SkillHosts {
  const { boundCloud: identity, boundCloudCurrent: isCurrent, skillDirectory } = ctl
  const { hosts, moduleHosts, cloudAssistTargets, moduleIdentity, host } = skillDirectory
  return {
    hosts,
    moduleHosts,
    cloudAssistTargets,
    moduleIdentity,
    host,
    ...(identity && { bound: { identity, isCurrent } }),
  }
}

/** The skills of a computer or of an assistant in the cloud, and the store that has more of them. */
export function SkillsManager({ ctl, world, hostDevice, hostName, onBack }: Props) {
  const tr = useTr()
  const account = useController(ctl, accountKeyOf)
  const hosts = useController(ctl, hostsOf)
  // The `hostDevice` last seen, kept to notice when the prop changes.
  const [named, setNamed] = useState(hostDevice)
  const [chosen, setChosen] = useState(hostDevice)
  // The device is stored with the world, so the pick can be told apart from one made for another
  // host.
  const [picked, setPicked] = useState<{ device: string; world: SkillWorld }>()
  const [tab, setTab] = useState<Tab>('installed')
  /** Where only one world is looked at; elsewhere all are. */
  const [filtered, setFiltered] = useState<string>()
  // The initializer runs once per mount, so the page keeps one store and its subscription through
  // later renders.
  const [skills] = useState(() => new SkillsOfHost(ctl.skillDirectory))
  const view = useStore(skills)

  // Setting state during rendering makes React render again before showing anything, so a new
  // `hostDevice` replaces the user's choice without a frame of the old host.
  if (named !== hostDevice) {
    setNamed(hostDevice)
    setChosen(hostDevice)
  }
  // A default is sought just while nothing is chosen, then stored, so later changes in the host
  // list do not move the page elsewhere.
  const first = chosen === undefined ? defaultSkillDevice(hosts) : undefined
  if (first) setChosen(first)
  // A bound cloud outranks the user's choice. `first` is needed because `chosen` is still
  // undefined in the render that found the default.
  const device = hosts.bound?.identity.hostDeviceId ?? chosen ?? first
  const place = device ? skillPlace(hosts, device, { world, hostDevice, picked }) : undefined
  // Must be computed as `SkillsOfHost.show` does it, including the bare account when there is no
  // place; otherwise `isCurrent` would stay false and nothing would load into sight.
  const key = place ? skillPlaceKey(place, account) : account

  // On unmount this stops following the computer and makes answers that are still on their way
  // count as outdated.
  useEffect(() => skills.leave, [skills])
  // Depends on `key` and not on `place`, since `show` empties the view and loads anew; a place
  // object rebuilt with the same key must not trigger that.
  useEffect(() => skills.show(place, account), [skills, key])

  const choices = skillHostChoices(hosts, tr('云 Nimbra'))
  // A device given by the opener may be absent from the choices; its skills can then be seen but
  // not changed.
  const isListed = choices.some((choice) => choice.device === device)
  const label =
    (place?.isCloud ? tr('云 Nimbra') : hosts.hosts.find((row) => row.device === device)?.name) ||
    (device === hostDevice && hostName) ||
    ''
  // False in the render between a change of place and the effect that calls `show`, when the view
  // still holds the previous host's data.
  const isCurrent = view.key === key
  const isBusy = isCurrent && view.busy !== undefined
  // Passes true so that what is already loaded stays visible while trying again.
  useRetries(isCurrent && Boolean(view.listingError ?? view.catalogueError), () => skills.load(true))
  // A computer counts as having both worlds; a cloud does so when it has an identity for each.
  const hasBoth = !place?.isCloud || Boolean(place.identities.code && place.identities.workspace)
  // The filter holds for one device: after filtering on `a`, moving to `b` shows both worlds
  // again, because `filtered` no longer equals `device`.
  const isAll = tab === 'installed' && place !== undefined && filtered !== device && hasBoth
  const chooseWorld = (wanted: SkillWorld) => {
    if (!device) return
    setFiltered(device)
    setPicked({ device, world: wanted })
  }

  /** An answer to a question that was asked about another place changes nothing here. */
  const ifStillHere =
    <Args extends unknown[]>(act: (...args: Args) => Promise<boolean>) =>
    async (...args: Args) =>
      skills.snapshot().key === key && act(...args)

  // Undefined means not loaded, null means the host is too old, and `canChange` below needs
  // neither to be the case.
  const listings = isCurrent ? view.listings : undefined
  const other = place?.world === 'code' ? 'workspace' : 'code'
  const rowsOf = (which: SkillWorld) => {
    const listing = listings?.[which]
    return listing ? groupSkillRows(listing, which) : []
  }
  // The place's own world comes first, and the other is appended when no filter is in force.
  const rows = place ? [...rowsOf(place.world), ...(isAll ? rowsOf(other) : [])] : []
  // Left untranslated here, because `shared` passes it through `tr`.
  const trouble = place ? place.trouble : '暂无在线电脑，请先连接电脑后再查看技能。'
  const retry = () => {
    // `load` returns early for a place with trouble, so a troubled cloud needs its hosts fetched
    // again instead. A failure is swallowed, and the trouble simply stays on the page.
    if (place?.isCloud && place.trouble) void ctl.skillDirectory.cloudModuleHosts().catch(() => {})
    else void skills.load()
  }
  const shared = {
    /** Why nothing can be shown, translated. */
    trouble: trouble ? tr(trouble) : isCurrent ? view.listingError : undefined,
    busy: isCurrent ? view.busy : undefined,
    hostName: label,
    canChange: isListed && listings !== undefined && listings !== null,
    onRetry: retry,
  }
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr('管理技能')}
        note={
          <HostLine
            label={label}
            choices={choices}
            device={device}
            world={tab === 'store' ? place?.world : undefined}
            worlds={(['workspace', 'code'] as const).filter(
              (one) => !place?.isCloud || place.identities[one],
            )}
            disabled={isBusy}
            worldLocked={place?.isForced ?? true}
            onHost={(wanted) => {
              // Choosing the host that is already shown leaves the key as it is, so `show` would
              // not run and the old note would remain.
              skills.clearNote()
              setChosen(wanted)
            }}
            onWorld={chooseWorld}
          />
        }
        onBack={onBack}
        actions={<IconButton icon="refresh" label={tr('刷新')} disabled={isBusy} onClick={retry} />}
      />
      <div className={styles.content}>
        <Segments<Tab>
          label={tr('管理技能')}
          value={tab}
          onChange={setTab}
          options={[
            {
              value: 'installed',
              label: tr('已安装') + (listings && !isAll ? ` · ${rows.length}` : ''),
              disabled: isBusy,
            },
            {
              value: 'store',
              label: tr('商店') + (isCurrent && view.catalogue?.length ? ` · ${view.catalogue.length}` : ''),
              disabled: isBusy,
            },
          ]}
        />
        <div role="status">
          {isCurrent && view.note && (
            <button type="button" className={styles.note} onClick={skills.clearNote}>
              {view.note}
            </button>
          )}
        </div>
        {tab === 'installed' ? (
          <>
            <div className={styles.filter} role="tablist" aria-label={tr('选择模块')}>
              <Chip role="tab" aria-selected={isAll} disabled={isBusy} onClick={() => setFiltered(undefined)}>
                {tr('全部')}
              </Chip>
              {(['workspace', 'code'] as const).map((one) => (
                <Chip
                  key={one}
                  role="tab"
                  aria-selected={!isAll && place?.world === one}
                  disabled={isBusy || (place?.isCloud && !place.identities[one])}
                  onClick={() => chooseWorld(one)}
                >
                  {one === 'code' ? tr('代码') : tr('助理')}
                </Chip>
              ))}
            </div>
            <InstalledSkills
              key={key}
              {...shared}
              rows={rows}
              isLoaded={listings !== undefined}
              isOld={listings === null}
              showsWorlds={isAll}
              onSwitch={ifStillHere(skills.switch)}
              onDelete={ifStillHere(skills.delete)}
            />
          </>
        ) : (
          <SkillStore
            key={key}
            {...shared}
            place={place}
            catalogue={isCurrent ? view.catalogue : undefined}
            error={isCurrent ? view.catalogueError : undefined}
            listing={place && listings?.[place.world]}
            onInstall={ifStillHere(skills.install)}
          />
        )}
      </div>
    </div>
  )
}
