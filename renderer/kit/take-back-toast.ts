import { toast } from 'sonner'

const find = (id: string) => toast.getToasts().find((shown) => shown.id === id)

/**
 * Takes off the screen what no longer holds, unless it is told again at once: under the name of a toast that is just
 * leaving, the news would leave with it.
 */
export function takeBackToast(id: string) {
  const told = find(id)
  if (!told) return
  setTimeout(() => {
    if (find(id) === told) toast.dismiss(id)
  }, 1_000)
}
