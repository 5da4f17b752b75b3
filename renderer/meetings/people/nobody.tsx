import { UserRound } from 'lucide-react'

/** Stands where a face would. */
export function Nobody() {
  return (
    <span className="face person-face person-avatar nobody" aria-hidden>
      <UserRound />
    </span>
  )
}
