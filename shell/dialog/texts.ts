/*
 * Holds the texts of the dialogs in English and Chinese; `dialogTexts` picks one whole set by the
 * beginning of the system's locale.
 */
import { appName } from '../settings'
import { locale } from '../system/locale'

const english = {
  open: 'Open',
  save: 'Save',
  ok: 'OK',
  cancel: 'Cancel',
  replace: 'Replace',
  name: 'Name',
  up: 'Up',
  home: 'Home',
  hiddenFolder: 'This folder can’t be read.',
  empty: 'Nothing to choose here.',
  replaceQuestion: (name: string) => `“${name}” exists already. Replace it?`,
  noBrowser: `${appName} can’t start: its windows need a working Chromium browser. Please install Chromium, Google Chrome or Microsoft Edge.`,
}

/**
 * Typed after the English set, so a text that is added there but not here fails to compile.
 */
const chinese: typeof english = {
  open: '打开',
  save: '保存',
  ok: '确定',
  cancel: '取消',
  replace: '替换',
  name: '名称',
  up: '上一级',
  home: '主目录',
  hiddenFolder: '无法读取此文件夹。',
  empty: '这里没有可选的内容。',
  replaceQuestion: (name) => `“${name}”已存在，要替换吗？`,
  noBrowser: `${appName} 无法启动：显示窗口需要可用的 Chromium 浏览器。请安装 Chromium、Google Chrome 或 Microsoft Edge。`,
}

type DialogTexts = typeof english

/** The shell's own dialogs are few, and speak the system's language. */
export function dialogTexts(): DialogTexts {
  // `zh_CN` and `zh-TW` both get the Chinese texts, and a locale with any other beginning gets
  // English.
  return locale().startsWith('zh') ? chinese : english
}
