import { toast } from 'sonner'

let toastOwner: string | null = null

/** Whose toasts are on screen. Another account's disappear with it. */
export function setToastOwner(owner: string | null) {
  if (owner === toastOwner) return
  toast.dismiss()
  toastOwner = owner
}

/** A toast's action asks this before it runs, so that it never acts for the next account. */
export function isToastOwner(owner: string | null) {
  return owner === toastOwner
}

export function getToastOwner() {
  return toastOwner
}
