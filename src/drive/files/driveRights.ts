import { sameAccount } from '#shared/account/names.ts'
import type { DriveFile, DriveFolder } from './records.ts'

/** Who asks, and where. */
export interface DriveRights {
  /** None in the user's own drive. */
  conv: string | undefined
  me: string
  /** The group lets the user change all that is in it. */
  manage: boolean
}

/** Whether the user may rename, move and delete it: all of their own drive, and in a group what they have added. */
export const mayChange = ({ conv, manage, me }: DriveRights, { addedBy }: DriveFile | DriveFolder) =>
  conv === undefined || manage || sameAccount(addedBy, me)
