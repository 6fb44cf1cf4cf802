/*
 * Draws one store entry as a card and lets the user install it. The card compares the entry with
 * the host's listing to label its button; while the parent sets isOpen, that button gives way to a
 * chooser of worlds. Opening, busyness and the installation itself belong to the parent. The
 * chosen scope is the one piece of state held here, and it is lost when the chooser closes.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import styles from './StoreEntry.module.css'
import type { SkillPlace } from './skillPlace.ts'
import type { SkillsListing, SkillWorld, StoreSkill } from './skillRecords.ts'
import { storeInstallState, worldScopeLabel } from './skillRows.ts'

interface Props {
  entry: StoreSkill
  place: SkillPlace
  listing: SkillsListing | undefined
  hostName: string
  /** The user is choosing which world gets it. */
  isOpen: boolean
  isBusy: boolean
  /**
   * Blocks opening and confirming. The chips and the cancel button heed isBusy instead, so the
   * user can still back out.
   */
  disabled: boolean
  onOpen: () => void
  /**
   * The confirm button drops the promise, so a rejection has to be handled by whoever passes this
   * in; progress comes back through isBusy.
   */
  onInstall: (worlds: readonly SkillWorld[]) => Promise<void>
  onCancel: () => void
}

export function StoreEntry(props: Props) {
  const { entry, place, listing, isOpen, disabled, onOpen } = props
  const tr = useTr()
  const { id, name, version, description, worlds, size } = entry
  // Judged for the world of the place: an entry installed for code alone is "none" on a workspace
  // page. A missing listing counts as "none" too.
  const state = listing ? storeInstallState(entry, listing, place.world) : 'none'
  // Either false or the version on the host. The markup below compares with false and undefined,
  // not by truthiness.
  const installed = state !== 'none' && listing?.storeInstalls.get(id)?.version
  // The number is the one on offer: with 1 installed and 2 in the store, the button reads "更新到
  // v2".
  const action = { none: tr('安装'), installed: tr('重装'), update: `${tr('更新到 v')}${version}` }[state]
  return (
    <article className={styles.entry}>
      <Avatar name={name} size={40} squared />
      <div className={styles.main}>
        <div className={styles.head}>
          <div className={styles.about}>
            <h3 className={styles.name}>{name}</h3>
            <p className={styles.facts}>
              <Tag>v{version}</Tag>
              <Tag>{tr(worldScopeLabel(worlds))}</Tag>
              {size !== undefined && formatBytes(size)}
            </p>
          </div>
          {!isOpen && (
            <span className={styles.action} data-update={state === 'update' || undefined}>
              <Button size="small" aria-description={name} disabled={disabled} onClick={onOpen}>
                {action}
              </Button>
            </span>
          )}
        </div>
        <p className={styles.description}>{description || tr('(无简介)')}</p>
        {installed !== false && installed !== undefined && (
          <p className={styles.installed}>
            <Icon name="check" size={14} />
            {tr('已安装')} v{installed}
          </p>
        )}
        {isOpen && <InstallChoice {...props} />}
      </div>
    </article>
  )
}

/**
 * Kept outside the component because a chip is selected by reference (scope === chosen); arrays
 * built anew on each render would lose the selection.
 */
const scopes: readonly (readonly SkillWorld[])[] = [['workspace'], ['code'], ['code', 'workspace']]

/** Which worlds of the place may get the entry. */
function possibleScopes({ isCloud, world }: SkillPlace, entry: StoreSkill) {
  if (!isCloud) return scopes
  // For an entry with both worlds, a code page gets "code" and "code, workspace", a workspace page
  // just "workspace". The filter hands on the same inner arrays, as the chips need.
  return scopes.filter(
    (scope) =>
      scope.includes(world) &&
      (world === 'code' || scope.length === 1) &&
      scope.every((one) => entry.worlds.includes(one)),
  )
}

function InstallChoice({ entry, place, listing, hostName, isBusy, disabled, onInstall, onCancel }: Props) {
  const tr = useTr()
  // Starts undefined, so nothing is preselected and confirming stays disabled until a chip is
  // clicked.
  const [chosen, setChosen] = useState<readonly SkillWorld[]>()
  return (
    <div className={styles.choice}>
      <p className={styles.description}>
        {tr('安装位置')}: {hostName || tr('选择电脑')} ·{' '}
        {chosen ? tr(worldScopeLabel(chosen)) : tr('请选择模块')}
      </p>
      {listing?.storeInstalls.has(entry.id) && (
        <p className={styles.description}>{tr('重装会替换这台电脑上已有技能的适用模块。')}</p>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out freely. */}
      <div className={styles.scopes} role="group" aria-label={tr('装到')}>
        <span className={styles.description}>{tr('装到')}</span>
        {possibleScopes(place, entry).map((scope) => (
          <Chip
            key={scope.join()}
            selected={scope === chosen}
            disabled={isBusy}
            onClick={() => setChosen(scope)}
          >
            {tr(worldScopeLabel(scope))}
          </Chip>
        ))}
      </div>
      <div className={styles.buttons}>
        <Button
          kind="primary"
          busy={isBusy}
          disabled={!isBusy && (disabled || !chosen)}
          onClick={() => chosen && void onInstall(chosen)}
        >
          {isBusy ? tr('安装中…') : tr('确认安装')}
        </Button>
        <Button disabled={isBusy} onClick={onCancel}>
          {tr('取消')}
        </Button>
      </div>
    </div>
  )
}
