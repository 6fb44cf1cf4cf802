/*
 * Draws a decorative picture of two overlapping speech bubbles on a gradient, which fills its
 * container and is hidden from screen readers.
 */
import { useId } from 'react'

/** Two people who talk in two languages. */
export function InterpreterToolIcon() {
  // The gradient is found by its id in the whole document, so each drawn icon needs an id of its
  // own; with a fixed one, two icons would share a definition.
  const ground = useId()
  return (
    <svg viewBox="0 0 64 64" width="100%" height="100%" fill="none" strokeLinecap="round" aria-hidden="true">
      <defs>
        <linearGradient id={ground} x1="0" y1="0" x2="1" y2="1">
          <stop stopColor="#1f9a98" />
          <stop offset="1" stopColor="#0a5f66" />
        </linearGradient>
      </defs>
      <path fill={`url(#${ground})`} d="M0 0h64v64H0z" />
      <path
        fill="#f2fbfa"
        d="M17 13h20a6 6 0 0 1 6 6v10a6 6 0 0 1-6 6H25l-7 6v-6h-1a6 6 0 0 1-6-6V19a6 6 0 0 1 6-6"
      />
      <path stroke="#0f7c7f" strokeWidth="2.6" d="M20 22v4m5-7v10m5-8v6m5-4v2" />
      <path
        fill="#9fe8d2"
        stroke="#0c6d72"
        strokeWidth="2"
        d="M33 31h15a6 6 0 0 1 6 6v8a6 6 0 0 1-6 6h-1v5l-6-5h-8a6 6 0 0 1-6-6v-8a6 6 0 0 1 6-6"
      />
      <path stroke="#0b6267" strokeWidth="2.6" d="M35 39v4m5.5-6v8m5.5-6v4" />
    </svg>
  )
}
