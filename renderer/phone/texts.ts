import i18n from 'i18next'
import { initReactI18next } from 'react-i18next'
import { enSync } from '../texts/en/sync'
import { getInitialLanguage } from '../texts/language'
import { loadCharacters, toTraditional } from '../texts/traditional'
import { zhCNSync } from '../texts/zh/sync'

// The phone's few texts alone: the whole dictionary would take longer to load than the rest of the page.
i18n
  .use(initReactI18next)
  .use({
    type: 'postProcessor',
    name: 'traditional',
    process: (text: string) => (i18n.language === 'zh-TW' ? toTraditional(text) : text),
  })
  .init({
    lng: getInitialLanguage(),
    resources: { zh: { sync: zhCNSync }, en: { sync: enSync } },
    load: 'languageOnly',
    fallbackLng: ['zh'],
    ns: ['sync'],
    defaultNS: 'sync',
    interpolation: { escapeValue: false },
    postProcess: ['traditional'],
    initAsync: false,
  })

// Of characters that Chinese, Japanese and Korean share each writes its own form.
document.documentElement.lang = i18n.language

/** For texts that are made outside the page's components. */
export const t = i18n.getFixedT(null, 'sync')

/** The conversion is large: the page starts in Simplified characters and changes over once it is there. */
export async function loadTraditionalTexts(): Promise<void> {
  if (i18n.language !== 'zh-TW') return
  await loadCharacters()
  await i18n.changeLanguage(i18n.language)
}

export default i18n
