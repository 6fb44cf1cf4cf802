import { readRows } from '#shared/records.ts'
import { readHubGroup } from '../records/space.ts'
import type { WorkbenchRequest } from './workbenchRequest.ts'

/** The workbenches of all groups that the user belongs to. */
export const fetchWorkbenchOverview = async (request: WorkbenchRequest) =>
  readRows((await request('GET', '/app/im/workbenches/overview')).groups, readHubGroup)
