import { organisation as juniper } from '../../../core/cast.ts'
import type { World } from '../../../core/world.ts'
import { organisationsIn } from '../state.ts'
import { attendanceOf } from './Attendance.ts'
import { dayAfter } from './workingDay.ts'

/** The cast has worked for years, and the demo account forgot to clock out once. */
export function fillAttendance(world: World) {
  const attendance = attendanceOf(world, organisationsIn(world).get(juniper.id)!)
  attendance.remember()
  let day = dayAfter(attendance.today, -1)
  while (!attendance.scheduleOf('demo', day).workday) day = dayAfter(day, -1)
  attendance.record('demo', day, 'out', undefined)
}
