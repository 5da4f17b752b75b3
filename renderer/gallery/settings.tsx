import type { ReactElement } from 'react'

export const settingsScreens: Record<string, ReactElement> = {}
