import { useEffect, useState } from 'react'
import { canUnlockWithDevice } from '../store/deviceUnlock.ts'

/** Whether this device knows its user, so that it could keep the password of a note. */
export function useDeviceCapable() {
  const [isCapable, setCapable] = useState(false)
  useEffect(() => {
    void canUnlockWithDevice().then(setCapable)
  }, [])
  return isCapable
}
