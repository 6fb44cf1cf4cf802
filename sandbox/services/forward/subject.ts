/*
 * Joins the forwarding endpoints and methods, and at the start hands computers the relay's file
 * store through the shared clock.
 */
import type { Subject } from '../../core/subject.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { forwardEndpoints } from './endpoints.ts'
import { chatFilesOf, forwardMethods } from './methods.ts'

export const forward: Subject = {
  endpoints: [forwardEndpoints],
  methods: [forwardMethods],
  start(world) {
    chatFilesOf(world.clock).store = relayFilesOf(world)
  },
}
