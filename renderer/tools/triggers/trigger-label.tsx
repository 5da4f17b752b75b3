import { t } from '#renderer/data/texts.ts'

/** A trigger's name with its key words in bold, in languages that build it as English does. */
export function TriggerLabel({ label }: { label: string }) {
  const [, add = '', words] = /^(Add )?(.+) trigger$/.exec(label) ?? []
  if (!words) return label
  return (
    <>
      {add}
      <b>{words}</b> {t('trigger')}
    </>
  )
}
