import type { Methods } from '../method.ts'
import { agentMethods } from './agent.ts'
import { attentionMethods } from './attention.ts'
import { audioMethods } from './audio.ts'
import { colleagueMethods } from './colleagues.ts'
import { configMethods } from './config.ts'
import { deliveryMethods } from './deliveries.ts'
import { fileMethods } from './files.ts'
import { imageMethods } from './images.ts'
import { memoryMethods } from './memory.ts'
import { projectMethods } from './projects.ts'
import { queueMethods } from './queue.ts'
import { serviceMethods } from './services.ts'
import { sessionModelMethods } from './sessionModels.ts'
import { sessionMethods } from './sessions.ts'
import { skillMethods } from './skills.ts'
import { systemMethods } from './system.ts'
import { taskMethods } from './tasks.ts'
import { workspaceMethods } from './workspace.ts'

/** Every method that a simulated computer knows, gathered from one table for each area. */
export const methods: Methods = {
  ...agentMethods,
  ...attentionMethods,
  ...audioMethods,
  ...colleagueMethods,
  ...configMethods,
  ...deliveryMethods,
  ...fileMethods,
  ...imageMethods,
  ...memoryMethods,
  ...projectMethods,
  ...queueMethods,
  ...serviceMethods,
  ...sessionMethods,
  ...sessionModelMethods,
  ...skillMethods,
  ...systemMethods,
  ...taskMethods,
  ...workspaceMethods,
}
