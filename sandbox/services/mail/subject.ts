/*
 * Joins the mail endpoints and orders into one subject and gives the demo account two mailboxes at
 * the start, one with a password and one with a sign-in.
 */
import { accountOf } from '../../core/order.ts'
import type { Subject } from '../../core/subject.ts'
import { accountListEndpoints, mailAccountsOf } from './accountList.ts'
import { oauthEndpoints } from './oauth.ts'
import { mailOrders } from './orders.ts'
import { graphEndpoints } from './post/graph.ts'
import { postOfficeOf, usualPassword } from './post/PostOffice.ts'
import { serverOrders } from './post/servers.ts'

export const mail: Subject = {
  endpoints: [accountListEndpoints, oauthEndpoints, graphEndpoints],
  orders: [mailOrders, serverOrders],
  start(world) {
    const accounts = mailAccountsOf(accountOf(world))
    accounts.put('demo@163.com', usualPassword, { providerHint: '163' })
    // Must come first, because its result is stored as the account's secret.
    const signIn = postOfficeOf(world).allow('demo@outlook.com', 'outlook')
    accounts.put('demo@outlook.com', JSON.stringify(signIn), { label: 'Outlook', providerHint: 'outlook' })
  },
}
