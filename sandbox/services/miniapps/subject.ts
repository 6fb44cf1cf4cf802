import type { Subject } from '../../core/subject.ts'
import { authorEndpoints } from './authors.ts'
import { miniAppDirectoryEndpoints } from './directory.ts'
import { miniAppOrders } from './orders.ts'
import { miniAppPages } from './pages.ts'
import { miniAppRoomEndpoints } from './rooms.ts'
import { miniAppRunEndpoints } from './runs.ts'

/** Small apps: found in the directory, run in frames, played together. The relay serves their pages, too. */
export const miniApps: Subject = {
  endpoints: [
    miniAppDirectoryEndpoints,
    miniAppRunEndpoints,
    miniAppRoomEndpoints,
    miniAppPages,
    authorEndpoints,
  ],
  orders: [miniAppOrders],
}
