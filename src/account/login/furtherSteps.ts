import { lazy } from 'react'

/** Steps that follow on the first view; fetched after it, so that it shows sooner. */
const modules = {
  newAccount: () => import('./NewAccountFields.tsx'),
  smsAccount: () => import('./SmsAccountSteps.tsx'),
  resetPassword: () => import('./ResetPasswordForm.tsx'),
}

export const NewAccountFields = lazy(async () => ({ default: (await modules.newAccount()).NewAccountFields }))
export const SmsAccountSteps = lazy(async () => ({ default: (await modules.smsAccount()).SmsAccountSteps }))
export const ResetPasswordForm = lazy(async () => ({
  default: (await modules.resetPassword()).ResetPasswordForm,
}))

export const prepareFurtherSteps = () => Promise.allSettled(Object.values(modules).map((load) => load()))
