import type { Methods } from '../method.ts'
import { audioMethods } from './audio.ts'
import { colleagueMethods } from './colleagues.ts'
import { configMethods } from './config.ts'
import { fileMethods } from './files.ts'
import { imageMethods } from './images.ts'
import { memoryMethods } from './memory.ts'
import { projectMethods } from './projects.ts'
import { serviceMethods } from './services.ts'
import { sessionModelMethods } from './sessionModels.ts'
import { skillMethods } from './skills.ts'
import { systemMethods } from './system.ts'
import { workspaceMethods } from './workspace.ts'

/** Every method that a simulated computer knows, gathered from one table for each area. */
export const methods: Methods = {
  ...audioMethods,
  ...colleagueMethods,
  ...configMethods,
  ...fileMethods,
  ...imageMethods,
  ...memoryMethods,
  ...projectMethods,
  ...serviceMethods,
  ...sessionModelMethods,
  ...skillMethods,
  ...systemMethods,
  ...workspaceMethods,
}
