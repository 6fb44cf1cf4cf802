import type { Subject } from '../../core/subject.ts'
import { pictureEndpoints } from './endpoints.ts'

/** Pictures that are on their way into a message. */
export const pictures: Subject = { endpoints: [pictureEndpoints] }
