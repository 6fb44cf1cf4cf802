import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { organisationsOf, staff } from './state.ts'

export const organisationEndpoints: Endpoints = {
  'GET /app/oa/orgs': signedIn({}, ({ account }) => {
    const orgs = organisationsOf(account)
    return { orgs, ...(orgs[0] && { primaryOrg: orgs[0].id }) }
  }),

  'GET /app/oa/orgs/:org': signedIn({}, ({ account, path, say }) => {
    const organisation = organisationsOf(account).find(({ id }) => id === path.org)
    if (!organisation)
      throw new Decline(403, say('你不在这个企业里', 'You are no member of this organisation'))
    return { ...organisation, members: staff }
  }),
}
