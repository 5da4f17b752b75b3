import { useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { personAvatarColor } from '#renderer/data/avatar-colors.ts'
import { initials } from '#renderer/data/initials.ts'
import './avatar.css'
import './person-avatar.css'

type PersonAvatarProps = {
  person?: Person
  /** Names someone who is in no directory, or has no name there. */
  name: string
  className?: string
}

/** A person's photo, or their initials in their colour. The control around it names the person. */
export function PersonAvatar({ person, name, className = 'person-avatar' }: PersonAvatarProps) {
  const [failedPhoto, setFailedPhoto] = useState<string>()
  const photo = person?.photo_url === failedPhoto ? undefined : person?.photo_url
  return (
    <span
      className={`face person-face ${className}`}
      style={{ '--face-color': personAvatarColor(person, name) }}
      data-initials={photo ? undefined : initials(person?.name || name)}
      aria-hidden
    >
      {photo && <img src={photo} alt="" draggable={false} onError={() => setFailedPhoto(photo)} />}
    </span>
  )
}
