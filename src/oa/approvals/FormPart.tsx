import type { ReactNode } from 'react'

interface Props {
  className?: string
  children: ReactNode
}

/**
 * A part of a long form. After each key browsers look through all fields of the form around it, for what they could
 * fill in; those of other parts they leave alone.
 */
export const FormPart = ({ className, children }: Props) => (
  <form className={className} onSubmit={(event) => event.preventDefault()}>
    {children}
  </form>
)
