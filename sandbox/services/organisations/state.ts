import type { Account } from '../../core/account.ts'
import { cast, organisation, type Person, personOf } from '../../core/cast.ts'

/** Those of the cast who work at the organisation. */
export const staff = cast.flatMap((person: Person) =>
  person.job
    ? [
        {
          username: person.username,
          realName: person.job.realName,
          nickname: person.name,
          jobTitle: person.job.title,
          deptName: person.job.department,
          primaryOrg: true,
        },
      ]
    : [],
)

/** The organisations that an account belongs to. */
export const organisationsOf = ({ name }: Account) =>
  personOf(name)?.job
    ? [{ ...organisation, memberCount: staff.length, todo: 0, mineUpdated: 0, ccUpdated: 0 }]
    : []
