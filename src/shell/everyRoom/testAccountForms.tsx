/*
 * Lists the forms with which people change their own account, as data for a test that opens each
 * one, goes through its steps and presses its button. `open` takes somebody's controller and
 * returns the function that draws the form, so preparation runs once, before any drawing. In
 * `steps`, a pair holds a field's label and the text for it, while a lone pattern names something
 * to press.
 */
import { vi } from 'vitest'
import { RechargePage } from '#account/credits/topUp/RechargePage.tsx'
import { AccountDeletionForm } from '#account/security/AccountDeletionForm.tsx'
import { AccountDeletion } from '#account/security/accountDeletion.ts'
import { PhoneUnbindForm } from '#account/security/PhoneUnbindForm.tsx'
import { ProfileEditor } from '#me/profile/ProfileEditor.tsx'
import { ProfileFieldEditor } from '#me/profile/ProfileFieldEditor.tsx'
import type { Form } from './testForms.tsx'
import { nothing } from './testRooms.tsx'

/** What people change about their own account. */
export const accountForms: Record<string, Form> = {
  'a nickname': {
    open:
      ({ ctl }) =>
      () => <ProfileFieldEditor ctl={ctl} field="nickname" onBack={nothing} />,
    steps: [['昵称', '知秋']],
    press: '完成',
    also: /^清空/,
  },
  'a gender': {
    open:
      ({ ctl }) =>
      () => <ProfileEditor ctl={ctl} onOpen={nothing} onBack={nothing} />,
    steps: [/^性别/],
    press: '女',
    mayLeave: 'the profile below tells of a refusal',
  },
  'a phone number that goes': {
    open:
      ({ ctl }) =>
      (close) => <PhoneUnbindForm ctl={ctl} onDone={nothing} close={close} />,
    steps: [['当前登录密码', 'heron-41-Maple']],
    press: '解绑',
  },
  'an account that goes': {
    // The deletion is filled in before the form is drawn, so this entry needs no steps. The
    // confirmation has to be the account's own username, hence `ctl.username` and not a fixed
    // text.
    open({ ctl }) {
      const deletion = new AccountDeletion(ctl, nothing)
      deletion.edit({ confirmation: ctl.username, password: 'heron-41-Maple' })
      return () => <AccountDeletionForm ctl={ctl} form={deletion} wording="settings" />
    },
    press: /注销/,
  },
  'a package of credits': {
    open({ ctl }) {
      const tab = {
        document: document.implementation.createHTMLDocument(),
        close: nothing,
        location: { replace: nothing },
      }
      // Paying opens a browser tab. The spy hands back an object with a detached document, whose
      // `close` and `location.replace` do nothing, so the test page stays where it is.
      vi.spyOn(window, 'open').mockReturnValue(tab as unknown as Window)
      return () => <RechargePage ctl={ctl} onBack={nothing} />
    },
    press: /积分/,
    isTold: false,
  },
}
