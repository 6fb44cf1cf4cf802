import { createContext, useContext, useEffect, useEffectEvent, useRef } from 'react'
import { refuseOpenQuestion } from './confirmDialog.tsx'
import { PaneSightContext } from './paneSight.ts'

/** Answers whether something may be left; a promise while the user is being asked. */
export type LeaveQuestion = () => boolean | Promise<boolean>

/** What has something to say before its place closes. */
export class LeaveQuestions {
  readonly #questions = new Set<LeaveQuestion>()
  /** The place has closed, though what stood in it may still be drawn. */
  isOver = false

  /** The answer withdraws the question. */
  add = (question: LeaveQuestion) => {
    this.#questions.add(question)
    return () => void this.#questions.delete(question)
  }

  /** The newest first. */
  get all() {
    return this.isOver ? [] : [...this.#questions].reverse()
  }
}

/** Tells whether everybody lets go: at once, unless the user has to be asked. A question that is open makes room. */
export function askBefore(questions: readonly LeaveQuestion[], hear: (isFree: boolean) => void) {
  for (const [at, question] of questions.entries()) {
    refuseOpenQuestion()
    const answer = question()
    if (answer === true) continue
    if (answer === false) return hear(false)
    void answer.then((yes) => (yes ? askBefore(questions.slice(at + 1), hear) : hear(false)))
    return
  }
  hear(true)
}

/** Who takes the questions of what stands in a place: each answer withdraws one. */
interface LeavingPlace {
  /** For Back and the swipe, which leave this place only. */
  onBack: (question: LeaveQuestion) => () => void
  /** For whatever leads elsewhere, and closes this place or one around it. */
  onLedAway: (question: LeaveQuestion) => () => void
}

const nobody = () => () => {}
export const LeavingContext = createContext<LeavingPlace>({ onBack: nobody, onLedAway: nobody })

/** The place in a component that closes as a whole; what stands in it is asked by the places around it, too. */
export function useLeavingPlace(questions: LeaveQuestions, onBack: LeavingPlace['onBack'] = nobody) {
  const around = useContext(LeavingContext)
  const onLedAway = (question: LeaveQuestion) => {
    const stops = [questions.add(question), around.onLedAway(() => questions.isOver || question())]
    return () => {
      for (const stop of stops) stop()
    }
  }
  return { onBack, onLedAway }
}

/**
 * While `enabled`, something is under way here that would be lost: whoever leaves the page around the caller gets this
 * question first, and so does whatever leads elsewhere, such as a notification.
 */
export function useLeaveQuestion(enabled: boolean, question: LeaveQuestion) {
  useBackQuestion(enabled, question)
  useLedAwayQuestion(enabled, question)
}

/** A `useLeaveQuestion` for Back alone, such as one that first goes up a folder. */
export function useBackQuestion(enabled: boolean, question: LeaveQuestion) {
  const { onBack } = useContext(LeavingContext)
  useQuestion(enabled, onBack, question)
}

/** A `useLeaveQuestion` where Back leaves at once, but nobody else does. */
export function useLedAwayQuestion(enabled: boolean, question: LeaveQuestion) {
  const { onLedAway } = useContext(LeavingContext)
  useQuestion(enabled, onLedAway, question)
}

/**
 * A `useLeaveQuestion` for what says no at once while it is busy. Whoever is led away meanwhile goes as soon as that has
 * ended; if it has brought news, such as a failure, when the user has read that and closes the place.
 */
export function useBusyQuestion(enabled: boolean, question: LeaveQuestion, hasNews: () => boolean) {
  const waiting = useRef<(isFree: ReturnType<LeaveQuestion>) => void>(undefined)
  const answer = (isFree: ReturnType<LeaveQuestion>) => {
    waiting.current?.(isFree)
    waiting.current = undefined
  }
  useLedAwayQuestion(enabled, () => {
    const isFree = question()
    if (isFree !== false) return isFree
    // Whoever is led on wants only the latest place.
    answer(false)
    return new Promise((resolve) => {
      waiting.current = resolve
    })
  })
  const look = useEffectEvent(() => {
    const isFree = !hasNews() && question()
    if (isFree !== false) answer(isFree)
  })
  useEffect(() => {
    if (!waiting.current) return
    // That it has ended may be drawn before what came of it.
    const timer = setTimeout(look)
    return () => clearTimeout(timer)
  })
  useEffect(() => () => waiting.current?.(true), [])
}

function useQuestion(enabled: boolean, take: LeavingPlace['onBack'], question: LeaveQuestion) {
  const sight = useContext(PaneSightContext)
  const ask = useEffectEvent(take)
  const latest = useEffectEvent(() => !enabled || question())
  useEffect(() => {
    if (!enabled) return
    // What was under way may have ended out of sight.
    return ask(() => (sight.snapshot().isShown ? latest() : sight.catchUp().then(() => latest())))
  }, [enabled, sight])
}
