import 'i18next'
import { enCommon } from './en/common'
import { enEditor } from './en/editor'
import { enOnboarding } from './en/onboarding'
import { enProgram } from './en/program'
import { enSettings } from './en/settings'
import { enSync } from './en/sync'
import { zhCNCommon } from './zh/common'
import { zhCNEditor } from './zh/editor'
import { zhCNOnboarding } from './zh/onboarding'
import { zhCNProgram } from './zh/program'
import { zhCNSettings } from './zh/settings'
import { zhCNSync } from './zh/sync'

const zh = {
  common: zhCNCommon,
  settings: zhCNSettings,
  editor: zhCNEditor,
  program: zhCNProgram,
  sync: zhCNSync,
  onboarding: zhCNOnboarding,
}

const en: typeof zh = {
  common: enCommon,
  settings: enSettings,
  editor: enEditor,
  program: enProgram,
  sync: enSync,
  onboarding: enOnboarding,
}

/** Traditional Chinese has no texts of its own: it is converted from "zh" at each look-up. */
export const resources = { zh, en }

export type Namespace = keyof typeof zh
export const namespaces = Object.keys(zh) as Namespace[]

// Makes a look-up of a text that doesn't exist a compile error.
declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'common'
    resources: typeof zh
  }
}
