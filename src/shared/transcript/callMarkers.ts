const taskMarker = '📞[通话]'
const recordMarker = '📞 通话记录'

/** Whether a turn is a task that a voice call hands over ("tool") or the record of a call that ended. */
export function callMarkerKind(text: string): 'tool' | 'record' | undefined {
  const turn = text.trimStart()
  if (turn.startsWith(taskMarker)) return 'tool'
  return turn.startsWith(recordMarker) ? 'record' : undefined
}

export function stripCallToolMarker(text: string): string {
  const turn = text.trimStart()
  return turn.startsWith(taskMarker) ? turn.slice(taskMarker.length).trimStart() : turn
}
