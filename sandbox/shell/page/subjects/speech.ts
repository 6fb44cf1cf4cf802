/*
 * Fetches speech in numbered pieces and plays them in order through one audio element. Append,
 * finish and the end of a piece all call goOn, which starts the next piece if it is there and
 * nothing is playing. The state of a reading sits in one Read, replaced when it ends or is
 * stopped.
 */
import { count, number, object, optional, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const piece = object({ base: text, token: text, text, voice: optional(text), seq: count, rate: number })

interface Read {
  /**
   * A place is undefined while its piece is still being fetched.
   */
  pieces: (Blob | undefined)[]
  /** The piece that is heard now, or has to come first. */
  next: number
  total: number | undefined
  audio: HTMLAudioElement
}

const newRead = (): Read => ({ pieces: [], next: 0, total: undefined, audio: new Audio() })

/** What an iPhone reads aloud: it fetches the speech itself and plays it piece by piece. */
export const speech: Subject = (phone) => (phone.platform === 'ios' ? ofIphone(phone) : {})

const ofIphone: Subject = (phone) => {
  let read = newRead()
  const tell = (event: string) => phone.emit('SpeechStreamPlayer', event, {})

  const goOn = async (current: Read, rate: number) => {
    const { pieces, next, total, audio } = current
    // A replaced reading is left alone, and a piece that hasn't ended isn't cut off.
    if (current !== read || (audio.src && !audio.ended)) return
    // The total is undefined until finish is called, so a pause between pieces doesn't count as
    // the end.
    if (next === total) {
      read = newRead()
      return tell('ended')
    }
    const sound = pieces[next]
    if (!sound) return
    current.next++
    audio.src = URL.createObjectURL(sound)
    audio.playbackRate = rate
    audio.onended = () => void goOn(current, rate)
    await audio.play()
    tell('playing')
  }

  return {
    SpeechStreamPlayer: {
      append: method(piece, async ({ base, token, seq, rate, ...body }) => {
        const current = read
        if (seq !== current.pieces.length)
          throw new Refusal(`Expected piece ${current.pieces.length}, not ${seq}`)
        // Takes the place before the fetch, so the next piece may be appended while this one
        // loads.
        current.pieces.push(undefined)
        const reply = await fetch(`${base}/v1/audio/speech/stream`, {
          method: 'POST',
          headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
          body: JSON.stringify(body),
        })
        if (!reply.ok) throw new Refusal(`HTTP ${reply.status}`)
        current.pieces[seq] = await reply.blob()
        void goOn(current, rate)
      }),
      finish: method(object({ total: count }), ({ total }) => {
        read.total = total
        void goOn(read, 1)
      }),
      stop: method(object({}), () => {
        read.audio.pause()
        // Fetches still under way fill the old Read, which goOn then ignores.
        read = newRead()
      }),
    },
  }
}
