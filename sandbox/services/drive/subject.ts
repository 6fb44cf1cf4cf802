import type { Subject } from '../../core/subject.ts'
import { groupDriveEndpoints } from './group.ts'
import { driveOrders } from './orders.ts'
import { ownDriveEndpoints } from './own.ts'
import { driveUploadEndpoints } from './uploads.ts'

/** Files in the cloud: everybody's own, and those of groups. */
export const drive: Subject = {
  endpoints: [ownDriveEndpoints, groupDriveEndpoints, driveUploadEndpoints],
  orders: [driveOrders],
}
