/*
 * Gathers the endpoints and orders of the account services into one subject and handles nothing
 * itself. A new endpoint or order table in this folder becomes part of the subject only when it is
 * added to these lists.
 */
import type { Subject } from '../../core/subject.ts'
import { accountEndpoints } from './account.ts'
import { aiConsentEndpoints } from './aiConsent.ts'
import { accountOrders } from './orders.ts'
import { pageEndpoints } from './pages.ts'
import { phoneBindingEndpoints } from './phoneBinding.ts'
import { phoneSignInEndpoints } from './phoneSignIn.ts'
import { providerEndpoints } from './providers.ts'
import { realNameEndpoints, realNameOrders } from './realName.ts'
import { signInEndpoints } from './signIn.ts'

export const account: Subject = {
  endpoints: [
    accountEndpoints,
    aiConsentEndpoints,
    pageEndpoints,
    phoneBindingEndpoints,
    phoneSignInEndpoints,
    providerEndpoints,
    realNameEndpoints,
    signInEndpoints,
  ],
  orders: [accountOrders, realNameOrders],
}
