import i18n from 'i18next'
import { initReactI18next } from 'react-i18next'
import { speakWith } from '../system/in-page-language'
import { putIntoWords } from './from-main'
import { getInitialLanguage } from './language'
import { namespaces, resources } from './resources'
import { loadCharacters, markValue, traditionalChinesePlugin } from './traditional'

// The texts are part of the page, so the instance is ready when this module has loaded.
i18n
  .use(initReactI18next)
  .use(traditionalChinesePlugin)
  .init({
    lng: getInitialLanguage(),
    resources,
    supportedLngs: Object.keys(resources),
    nonExplicitSupportedLngs: true,
    load: 'languageOnly',
    fallbackLng: ['zh', 'en'],
    ns: namespaces,
    defaultNS: 'common',
    // Screens show every text as plain text: there is nothing to escape, only to mark.
    interpolation: { escapeValue: true, escape: markValue },
    postProcess: [traditionalChinesePlugin.name],
    returnedObjectHandler: (key) => key,
    initAsync: false,
  })

if (i18n.language === 'zh-TW') await loadCharacters()
speakWith(putIntoWords)

/** Changes this page's language, with the characters that it needs. */
export async function changeLanguage(language: string): Promise<void> {
  if (language === 'zh-TW') await loadCharacters()
  await i18n.changeLanguage(language)
}

/** This page's translator. */
export default i18n
