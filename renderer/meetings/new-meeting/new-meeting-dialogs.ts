export { InviteDialog } from './invite-dialog.tsx'
export { PhoneAppDialog, PhoneCallGuide } from './phone-dialogs.tsx'
