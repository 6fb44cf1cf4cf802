import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { type Organisation, organisationsIn } from './state.ts'

type OfficeVisit = Pick<SignedInVisit, 'account' | 'path' | 'say' | 'world'>

/** The organisation that the path names with ":org", and whoever asks as a member of it. Strangers are refused. */
export function officeOf(visit: OfficeVisit) {
  return inOffice(visit, organisationsIn(visit.world).get(visit.path.org!))
}

/** An organisation that was found in another way, such as by what belongs to it, and whoever asks as its member. */
export function inOffice({ account, say }: OfficeVisit, organisation: Organisation | undefined) {
  const me = organisation?.member(account.name)
  if (!organisation || !me)
    throw new Decline(403, say('你不在这个企业里', 'You are no member of this organisation'))
  return { organisation, me, isAdmin: me.role !== 'member' }
}

/** The organisation that the path names, for owner and admins only. */
export function adminOffice(visit: OfficeVisit) {
  const office = officeOf(visit)
  if (!office.isAdmin) refuse(visit)
  return office
}

export function refuse({ say }: Pick<OfficeVisit, 'say'>): never {
  throw new Decline(403, say('没有权限', 'You may not do this'))
}
