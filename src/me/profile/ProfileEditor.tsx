/*
 * Lists the parts of the user's profile as rows, each changed in its own way: the avatar through
 * the picture picker, the texts on pages opened with `onOpen`, the gender in a sheet over this
 * page. The account name has no handler and stays fixed. The texts, the gender, the save in
 * progress and the last failure come from one shared store, so a save that was begun on a text's
 * page can show its failure here as well.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { uploadMyAvatar } from '#people/faces/avatars.ts'
import { useFaceChange } from '#people/faces/cropper/useFaceChange.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { MePageProps } from '../pages.ts'
import { Options } from '../settings/OptionSheet.tsx'
import type { MyProfile } from './MyProfile.ts'
import styles from './ProfileEditor.module.css'
import { genderLabel, genders, type ProfileField, profileFields } from './profileFields.ts'
import { useMyProfile } from './useMyProfile.ts'

const unset = { nickname: '设置昵称', region: '未设置', bio: '未设置' }

/** What others see of the user, each part to be changed. */
export function ProfileEditor({ ctl, onOpen, onBack }: MePageProps) {
  const tr = useTr()
  const { store, profile, saving, failed, username, name } = useMyProfile(ctl)
  const avatar = useFaceChange((picture) => uploadMyAvatar(ctl, picture))
  const choosingGender = useOver()
  // The failure lives in the store and would outlast this page; clearing it on the way out keeps
  // it from greeting the user next time. Without a field, whichever failed is forgotten.
  useEffect(() => () => store.forgetError(), [store])

  // `||` rather than `??`, since the store holds an empty text where the user has told nothing.
  // The page's name is built from the field: 'region' opens 'profile-region'.
  const text = (field: ProfileField) => (
    <Row
      short
      title={tr(profileFields[field].label)}
      value={profile?.[field] || tr(unset[field])}
      onClick={() => onOpen(`profile-${field}`)}
    />
  )
  // The failure notice waits while any field is being saved: a failed region stays hidden during a
  // nickname's save and shows again after it.
  return (
    <CardsPage title={tr('个人资料')} onBack={onBack}>
      <Section>
        <Card>
          <Row
            title={tr('头像')}
            value={
              <span className={styles.face}>
                <ImAvatar ctl={ctl} username={username} name={name} size={56} />
              </span>
            }
            onClick={avatar.pick}
          />
          {text('nickname')}
          <Row
            title={tr('性别')}
            value={tr(genderLabel(profile?.gender ?? '') || '未设置')}
            onClick={() => choosingGender.open(true)}
          />
          {text('region')}
          {text('bio')}
          <Row title={tr('账号')} value={<span className={styles.fixed}>{username}</span>} />
        </Card>
        {failed && !saving && (
          <div className={styles.error}>
            <Notice tone="danger">{failed.reason}</Notice>
          </div>
        )}
        <p className={styles.note}>
          {tr('昵称给别人看;对方给你设了备注、或你们在同一家企业有真名,他那边以那个为准。')}
        </p>
      </Section>
      <Opened over={choosingGender}>
        {(_, close) => (
          <GenderSheet
            store={store}
            current={profile?.gender ?? ''}
            isSaving={saving === 'gender'}
            error={failed?.field === 'gender' ? failed.reason : ''}
            close={close}
          />
        )}
      </Opened>
      {avatar.cropper}
    </CardsPage>
  )
}

interface GenderProps {
  store: MyProfile
  /**
   * Empty where no gender is told, which is also the id of the option '不显示'.
   */
  current: string
  isSaving: boolean
  error: string
  close: Close
}

function GenderSheet({ store, current, isSaving, error, close }: GenderProps) {
  const tr = useTr()
  useBackHandler(() => {
    close()
    return true
  })
  return (
    <Sheet
      label={tr('性别')}
      close={close}
      actions={
        <Button size="tall" onClick={close}>
          {tr('取消')}
        </Button>
      }
    >
      <div className={styles.genders}>
        <Options
          options={genders.map(({ id, label }) => ({ id, label: tr(label) }))}
          current={current}
          disabled={isSaving}
          onChoose={async (gender) => {
            // The sheet closes only once the relay has the choice. After a failure, or while
            // another gender is still being saved, `save` gives false and the sheet stays, with
            // the reason under the options if there is one.
            if (await store.save('gender', gender)) close()
          }}
        />
      </div>
      {error && <Notice tone="danger">{error}</Notice>}
    </Sheet>
  )
}
