/*
 * Gathers the phone preview's request, socket and stream methods and its port sockets into one
 * subject.
 */
import type { Subject } from '../../../core/subject.ts'
import { socketMethods, streamMethods } from './connections.ts'
import { phonePortSockets } from './PhonePorts.ts'
import { requestMethods } from './requests.ts'

export const preview: Subject = {
  methods: [requestMethods, socketMethods, streamMethods],
  sockets: [phonePortSockets],
}
