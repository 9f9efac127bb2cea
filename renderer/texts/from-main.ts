import i18n from 'i18next'
import { inScriptOf } from './traditional'

/**
 * The main process speaks Simplified Chinese only. These are its sentences on files, updates and AI services, in
 * English; what stands in braces is looked up again.
 */
const ENGLISH: readonly (readonly [chinese: string, english: string])[] = [
  ['加载失败: {reason}', 'Could not open the file: {reason}'],
  ['保存失败: {reason}', 'Could not save: {reason}'],
  ['打包失败: {reason}', 'Could not write the file: {reason}'],
  [
    '未保存的内容无法备份，请尽快保存: {reason}',
    'Your unsaved changes can’t be backed up. Please save soon: {reason}',
  ],
  [
    '有 {count} 个文件找不到或不是你选择的，没有存入流程单：{names}',
    'Files not saved with the programme, because they are missing or weren’t chosen by you ({count}): {names}',
  ],
  ['文件已部分损坏，请检查以下内容：{names}', 'The file is damaged in part. Please check: {names}'],
  [
    '这台电脑上找不到以下图片或视频，请重新选择：{names}',
    'These pictures or videos are not on this computer. Please choose them again: {names}',
  ],
  [
    '有 {count} 处内容无法识别，已略过：{places}',
    'Left out, because it couldn’t be read ({count}): {places}',
  ],
  [
    '有 {count} 个图片或视频不在流程单文件里，为安全起见没有载入，可重新选择：{places}',
    'Pictures or videos that aren’t inside the file were left out for your safety ({count}). You can choose them again: {places}',
  ],
  ['{places}的{what}过多，无法打开', 'Too much to open: {places} ({what})'],
  [
    '{places}的{what}过多，保存后将无法打开，请先删减',
    'Too much in {places} ({what}): the file could not be opened again. Please shorten it first',
  ],
  ['{place}的{what}不完整', '{place} is incomplete ({what})'],
  ['{place}无法识别', '{place} can’t be read'],
  [
    '流程单内容过大，请删去或缩小讲章文字中的图片',
    'The programme is too large. Please remove or shrink pictures in the text of its sermons',
  ],
  ['流程单内容过大', 'The programme is too large'],
  ['流程单内容嵌套过深', 'The programme is damaged'],
  ['流程单内容已损坏', 'The programme is damaged'],
  ['文件中没有流程单', 'There is no programme in this file'],
  ['无效的 .qz 文件：缺少 manifest.json', 'There is no programme in this file'],
  ['无法打开ZIP文件：文件不完整或已损坏', 'The file is incomplete or damaged'],
  ['无法读取ZIP条目：文件已损坏', 'The file is damaged'],
  ['无法读取ZIP条目：数量过多', 'There are too many files inside'],
  [
    '无法读取ZIP条目：有内容要写到文件夹之外',
    'The file wants to write outside of its folder, so it wasn’t opened',
  ],
  [
    '无法读取ZIP条目：文件有密码，请先另存为没有密码的文件',
    'The file has a password. Please save it without one first',
  ],
  [
    '无法读取ZIP条目：压缩方式无法识别，请重新打包为普通的 ZIP 格式',
    'The file is compressed in an unknown way. Please pack it again as a plain ZIP file',
  ],
  ['无法读取ZIP条目：解压后的内容异常庞大', 'Unpacked, the file would be far too large'],
  ['下载中断，请检查网络后重试', 'The download broke off. Please check the network and try again'],
  ['这不是一个文件', 'This is not a file'],
  ['这不是视频文件', 'This is not a video file'],
  ['文件是空的，可能还没有下载完', 'The file is empty. It may not have been downloaded completely'],
  ['PDF 文件不存在', 'The PDF file is no longer there'],
  ['文件不存在: {path}', 'The file is no longer there: {path}'],
  ['此文件已损坏，或不是演示文稿', 'The file is damaged, or isn’t a slide deck'],
  ['此文件已损坏，或不是 PDF 文件', 'The file is damaged, or isn’t a PDF file'],
  ['此 PDF 文件无法读取，可能已损坏', 'The PDF file can’t be read. It may be damaged'],
  ['此 PDF 文件有页面无法显示，可能已损坏', 'Some pages of the PDF file can’t be shown. It may be damaged'],
  [
    '此 PDF 需要密码才能打开，请先另存为没有密码的文件',
    'The PDF file has a password. Please save it without one first',
  ],
  [
    '此文件需要密码才能打开，请先另存为没有密码的文件',
    'The file has a password. Please save it without one first',
  ],
  ['LibreOffice 无法转换此文件，文件可能已损坏', 'LibreOffice can’t convert the file. It may be damaged'],
  ['文件有页面无法显示，可能已损坏', 'Some pages can’t be shown. The file may be damaged'],
  ['PPT 转换为 PDF 失败', 'The slide deck couldn’t be read. It may be damaged'],
  ['未找到 LibreOffice', 'LibreOffice is not installed'],
  [
    '无法检查更新，请确认网络后再试',
    'The update server can’t be reached. Please check your network and try again',
  ],
  [
    '更新文件已损坏或没有下载完整，请再试一次',
    'The update is damaged or was not downloaded completely. Please try again',
  ],
  ['更新文件不完整', 'The update is incomplete. Please try again later'],
  ['更新信息的签名无效', 'The update does not come from the makers of Selvane, so it was not installed'],
  ['更新地址必须使用 HTTPS', 'The address for updates is not secure'],
  ['没有可下载的更新', 'There is no update to download'],
  ['此系统没有可用的更新', 'There is no update for this system'],
  ['正在投影，请在聚会结束后安装', 'A service is on the screens. Please install the update after it'],
  [
    '无法连接到该地址，请检查 Base URL 和网络',
    'This address can’t be reached. Please check the Base URL and the network',
  ],
  ['无法连接到服务器，请检查网络连接', 'The server can’t be reached. Please check your network'],
  ['请求失败', 'Something went wrong. Please try again'],
  ['轮询失败', 'The sign-in broke off. Please try again'],
  ['连接超时，请检查网络后重试', 'No answer came in time. Please check the network and try again'],
  ['连接中断，请检查网络后重试', 'The connection broke off. Please check the network and try again'],
  ['服务返回了无效数据，请检查 Base URL', 'The service’s answer makes no sense. Please check the Base URL'],
  ['该地址返回的是网页，请检查 Base URL', 'This is the address of a web page. Please check the Base URL'],
  ['正在收集资源文件...', 'Collecting the files...'],
  ['正在打包... ({count})', 'Packing the files ({count})...'],
  ['正在打包...', 'Packing the files...'],
  ['正在写入文件...', 'Writing the file...'],
  ['保存完成', 'Saved'],
  ['准备转换...', 'Getting ready...'],
  ['开始导入 {kind}...', 'Getting ready...'],
  ['正在将 PPT 转为 PDF（LibreOffice）...', 'Reading the slides (LibreOffice)...'],
  ['PPT→PDF 完成（{time}）', 'The slides are read'],
  ['正在解析 PDF 页数...', 'Counting the pages...'],
  ['已识别 {count} 页', 'Pages: {count}'],
  ['正在拆分 PDF（{count} 页）...', 'Taking the pages apart ({count})...'],
  ['正在将 PDF 转为图片（{tool}）...', 'Drawing the pages ({tool})...'],
  ['正在将 PDF 转为图片...', 'Drawing the pages...'],
  ['正在生成图片（LibreOffice，{count} 页）...', 'Drawing the pages (LibreOffice, {count})...'],
  ['正在生成图片（LibreOffice，{count}）...', 'Drawing the pages (LibreOffice, {count})...'],
  ['正在生成图片（PDFium，{count}）...', 'Drawing the pages (PDFium, {count})...'],
  ['正在生成图片（{count}）...', 'Drawing the pages ({count})...'],
  ['图片生成完成（{time}）', 'The pages are drawn'],
  ['检测到缺页，正在使用 LibreOffice 重试...', 'Pages are missing. Trying again with LibreOffice...'],
  ['正在整理输出图片...', 'Collecting the pages...'],
  ['正在收集页面...', 'Collecting the pages...'],
  ['已生成 {count} 张图片', 'Pages drawn: {count}'],
  ['导入完成（{time}）', 'Done'],
  ['导入完成：{count} 页', 'Done'],
  ['开始导入视频...', 'Opening the video...'],
  ['读取视频元数据...', 'Reading the video...'],
  ['生成视频缩略图...', 'Making a small picture of it...'],
  ['视频导入完成', 'Done'],
  ['{reason} ({code})', '{reason} ({code})'],
  ['磁盘空间不足', 'The disk is full'],
  ['没有访问权限', 'You have no permission for this place'],
  ['磁盘或文件夹是只读的', 'The disk or folder is write-protected'],
  ['文件正被其他程序使用', 'Another program is using the file'],
  ['找不到文件或文件夹，磁盘可能已移除', 'The file or folder can’t be found. The disk may have been removed'],
  ['磁盘读写出错', 'The disk has a fault'],
  ['文件名太长', 'The file name is too long'],
  ['文件超过此磁盘允许的大小', 'The file is larger than this disk allows'],
  ['{first}、{others}', '{first}, {others}'],
  ['{names}等', '{names} and others'],
  ['第 {number} 项{title}', 'item {number} {title}'],
  ['流程单', 'the programme'],
  ['样式与投影设置', 'styles and outputs'],
  ['项目', 'items'],
  ['屏幕配置', 'outputs'],
  ['歌词', 'lyrics'],
  ['页面', 'pages'],
  ['经文', 'verses'],
  ['讲章页面', 'sermon pages'],
  ['要点', 'points'],
  ['小组件', 'widgets'],
  ['内容', 'content'],
  ['文字', 'text'],
  ['文字和图片', 'text and pictures'],
]

const FIELD = /\{(\w+)\}/g

const phrases = ENGLISH.map(([chinese, english]) => {
  const fixed = chinese.split(/\{\w+\}/).map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  const names = [...chinese.matchAll(FIELD)].map(([, name]) => name)
  return { pattern: new RegExp(`^${fixed.join('(.*?)')}$`, 's'), names, english }
})

/** What the main process says of files, in the language of the interface. What nobody has put into words stays. */
export function sayInInterfaceLanguage(message: string): string {
  if (i18n.language !== 'en') return inScriptOf(i18n.language, message)
  return message.split('\n').map(toEnglish).join('\n')
}

function toEnglish(message: string): string {
  for (const { pattern, names, english } of phrases) {
    const found = pattern.exec(message)
    if (!found) continue
    const values = new Map(names.map((name, index) => [name, toEnglish(found[index + 1])]))
    return english.replace(FIELD, (_field, name: string) => values.get(name) ?? '').trim()
  }
  return message
}
