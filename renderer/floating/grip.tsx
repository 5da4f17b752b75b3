/** Six dots: what carries them can be dragged. */
export function Grip() {
  return (
    <svg aria-hidden viewBox="0 0 8 20" fill="none" stroke="currentcolor" strokeLinecap="round">
      <path d="M1.5 5h.01M6.5 5h.01M1.5 10h.01M6.5 10h.01M1.5 15h.01M6.5 15h.01" />
    </svg>
  )
}
