import { useRef } from 'react'
import { LoginScreen } from '#account/login/LoginScreen.tsx'
import { AddToHomeScreenPrompt } from '../prompts/AddToHomeScreenPrompt.tsx'
import { signOutNotes } from './forgetAccount.ts'
import { loadSession } from './loadSession.ts'

/** The screen of whoever isn't remembered here; it shows before the app behind it has been fetched. */
export function FirstSignIn({ onConnecting }: { onConnecting: () => void }) {
  const followed = useRef(false)
  const controller = async () => {
    const [{ ctl }] = await Promise.all([loadSession(), signOutNotes.forgotten()])
    if (!followed.current) {
      followed.current = true
      ctl.onStatus((status) => status !== 'disconnected' && onConnecting())
    }
    return ctl
  }
  return (
    <div className="app">
      <LoginScreen controller={controller} denied={false} overlay={<AddToHomeScreenPrompt />} />
    </div>
  )
}
