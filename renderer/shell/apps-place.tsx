import { useEffect } from 'react'
import { app, useApp } from '#renderer/app/app.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { useRoomAboveToasts } from '#renderer/kit/toaster.tsx'
import '#renderer/tools/apps/marketplace.css'

const marketplace = codeOnDemand(() => import('#renderer/tools/apps/marketplace.tsx'))

/** The apps that bots may use, in a dialog of their own. */
export function AppsPlace({ onClose }: { onClose: () => void }) {
  useRoomAboveToasts(124)
  const mobile = usePhoneLayout()
  const returned = useApp(({ returnedConnector }) => returnedConnector)
  const isFromSettings = useApp(({ appsFromSettings }) => appsFromSettings)
  const { fail, set } = app()
  // It leads there once; the next time, the catalogue opens.
  useEffect(() => () => set({ returnedConnector: null }), [set])
  // The settings slide back in over the same sheet.
  const backToSettings = () => set({ modal: 'settings', settingsTab: 'general', appsFromSettings: false })
  return (
    <>
      {!mobile && <ConnectorCredit onError={fail} />}
      <OnDemand code={marketplace}>
        {({ Marketplace }) => (
          <Marketplace
            mobile={mobile}
            returned={returned}
            onSettingsBack={mobile && isFromSettings ? backToSettings : undefined}
            onError={fail}
            onClose={onClose}
          />
        )}
      </OnDemand>
    </>
  )
}
