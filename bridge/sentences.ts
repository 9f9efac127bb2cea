import { PLATFORM_SENTENCES } from './platform/sentences'

/**
 * What the program says to people from behind its pages, under the codes that it judges by: in Chinese, and in English.
 * Traditional Chinese is made from the first. Names in braces are filled in; English may leave some of them out.
 */
export const SENTENCES = {
  ...PLATFORM_SENTENCES,
  unknown: ['未知错误', 'Something went wrong'],
  'with-code': ['{reason} ({code})', '{reason} ({code})'],
  'both-lines': ['{first}\n{second}', '{first}\n{second}'],
  'names-and-more': ['{names}等', '{names} and others'],
  'some-files': ['{names} 等{count}个', '{names} and others ({count} in all)'],

  // What the system says of a disk or a file.
  'disk-full': ['磁盘空间不足', 'The disk is full'],
  'no-permission': ['没有访问权限', 'You have no permission for this place'],
  'disk-read-only': ['磁盘或文件夹是只读的', 'The disk or folder is write-protected'],
  'file-in-use': ['文件正被其他程序使用', 'Another program is using the file'],
  'file-gone': [
    '找不到文件或文件夹，磁盘可能已移除',
    'The file or folder can’t be found. The disk may have been removed',
  ],
  'disk-fault': ['磁盘读写出错', 'The disk has a fault'],
  'name-too-long': ['文件名太长', 'The file name is too long'],
  'is-a-folder': ['这是一个文件夹，请选择文件', 'This is a folder. Please choose a file'],
  'too-many-open-files': [
    '打开的文件太多，请关闭一些程序再试',
    'Too many files are open. Please close some programs and try again',
  ],
  'file-too-large-for-disk': ['文件超过此磁盘允许的大小', 'The file is larger than this disk allows'],
  'no-file': ['文件不存在', 'The file is no longer there'],
  'file-missing': ['文件不存在: {path}', 'The file is no longer there: {path}'],
  'file-too-slow': [
    '这个文件打不开：读取它用的时间太长',
    'This file can’t be opened: it takes too long to read',
  ],
  'file-too-heavy': [
    '这个文件打不开：读取它需要太多内存',
    'This file can’t be opened: it takes too much memory to read',
  ],
  'file-breaks-reader': [
    '这个文件读到一半停止了，请再试一次。如果仍然打不开，内容可能已损坏',
    'Reading this file stopped half-way. Please try again: should it stop once more, it may be damaged',
  ],
  'not-a-file': ['这不是一个文件', 'This is not a file'],
  'not-a-picture': ['这不是图片文件', 'This is not a picture file'],
  'not-a-film': ['这不是视频文件', 'This is not a video file'],
  'not-a-font': ['这不是字体文件', 'This is not a font file'],
  'file-empty': [
    '文件是空的，可能还没有下载完',
    'The file is empty. It may not have been downloaded completely',
  ],
  'file-shrank': ['文件在读取时变短了', 'The file became shorter while it was read'],

  // Programmes as files.
  'open-failed': ['加载失败: {reason}', 'Could not open the file: {reason}'],
  'save-failed': ['保存失败: {reason}', 'Could not save: {reason}'],
  'delete-failed': ['删除失败: {reason}', 'Could not delete it: {reason}'],
  'pack-failed': ['打包失败: {reason}', 'Could not write the file: {reason}'],
  'backup-failed': [
    '未保存的内容无法备份，请尽快保存: {reason}',
    'Your unsaved changes can’t be backed up. Please save soon: {reason}',
  ],
  'download-broke-off': [
    '下载中断，请检查网络后重试',
    'The download broke off. Please check the network and try again',
  ],
  'files-left-out': [
    '有 {count} 个文件找不到或不是你选择的，没有存入流程单：{names}',
    'Files not saved with the program, because they are missing or weren’t chosen by you ({count}): {names}',
  ],
  'not-read-again': [
    '以下内容已经存入文件，但重新打开时将无法识别，请检查：{places}',
    'This was saved, but it won’t be recognised when the file is opened again. Please check: {places}',
  ],
  'old-file-kept': [
    '打开时有内容没有载入。原来的文件保留在旁边：{name}',
    'Not everything in the file could be opened. The old file stays beside the new one: {name}',
  ],
  'their-file-kept': [
    '打开以后，这个文件在别处改动过：可能别人也保存过，或放回了备份。那一份保留在旁边：{name}',
    'This file has changed since you opened it: somebody else may have saved it, or a backup was put back. That version stays beside yours: {name}',
  ],
  'file-damaged-in-part': [
    '文件已部分损坏，请检查以下内容：{names}',
    'The file is damaged in part. Please check: {names}',
  ],
  'pictures-huge': [
    '以下图片像素过多，无法显示，请缩小后重新添加：{names}',
    'These pictures have too many pixels to be shown. Please make them smaller and add them again: {names}',
  ],
  'picture-inside-huge': [
    '里面有一张图片的像素过多，无法打开',
    'A picture inside has too many pixels to be opened',
  ],
  'picture-huge': [
    '图片像素过多，请缩小后再添加：{name}',
    'The picture has too many pixels. Please make it smaller and add it again: {name}',
  ],
  'media-missing': [
    '这台电脑上找不到以下图片或视频，请重新选择：{names}',
    'These pictures or videos are not on this computer. Please choose them again: {names}',
  ],
  'fonts-missing': [
    '这台电脑上没有这些字体，文字会换一种字体显示：{names}',
    'These fonts are not on this computer, so their words look different: {names}',
  ],
  'media-not-in-cloud': [
    '有 {count} 个资源上传云端失败，请稍后重试\n{reason}',
    'Files that couldn’t be sent to the cloud: {count}. Please try again later\n{reason}',
  ],
  'no-manifest': ['无效的 .qz 文件：缺少 manifest.json', 'There is no program in this file'],
  'archive-cut-off': ['无法打开ZIP文件：文件不完整或已损坏', 'The file is incomplete or damaged'],
  'archive-damaged': ['无法读取ZIP条目：文件已损坏', 'The file is damaged'],
  'archive-too-many': ['无法读取ZIP条目：数量过多', 'There are too many files inside'],
  'archive-writes-outside': [
    '无法读取ZIP条目：有内容要写到文件夹之外',
    'The file wants to write outside of its folder, so it wasn’t opened',
  ],
  'archive-has-password': [
    '无法读取ZIP条目：文件有密码，请先另存为没有密码的文件',
    'The file has a password. Please save it without one first',
  ],
  'archive-packed-oddly': [
    '无法读取ZIP条目：压缩方式无法识别，请重新打包为普通的 ZIP 格式',
    'The file is compressed in an unknown way. Please pack it again as a plain ZIP file',
  ],
  'archive-too-large': ['无法读取ZIP条目：解压后的内容异常庞大', 'Unpacked, the file would be far too large'],
  collecting: ['正在收集资源文件...', 'Collecting the files...'],
  collected: ['找到 {count} 个资源文件', 'Files found: {count}'],
  'collected-without-cloud': [
    '⚠️ {count} 个资源上传云端失败，已回退到嵌入模式',
    '⚠️ Files that couldn’t be sent to the cloud are saved with the program ({count})',
  ],
  packing: ['正在打包...', 'Packing the files...'],
  'packing-file': ['正在打包... ({done}/{count})', 'Packing the files ({done}/{count})...'],
  writing: ['正在写入文件...', 'Writing the file...'],
  saved: ['保存完成', 'Saved'],
  reading: ['正在读取包文件...', 'Reading the file...'],
  unpacking: ['正在解压...', 'Unpacking the file...'],
  resolving: ['正在解析流程单...', 'Reading the program...'],
  opened: ['加载完成', 'Opened'],

  // What is inside of a programme.
  'program-too-large': ['流程单内容过大', 'The program is too large'],
  'program-texts-too-large': [
    '流程单内容过大，请删去或缩小讲章文字中的图片',
    'The program is too large. Please remove or shrink pictures in the text of its sermons',
  ],
  'program-too-deep': ['流程单内容嵌套过深', 'The program in this file is damaged'],
  'program-damaged': ['流程单内容已损坏', 'The program in this file is damaged'],
  'no-program': ['文件中没有流程单', 'There is no program in this file'],
  'too-much-to-open': ['{places}的{what}过多，无法打开', 'Too much to open: {places} ({what})'],
  'too-much-to-save': [
    '{places}的{what}过多，保存后将无法打开，请先删减',
    'Too much in {places} ({what}): the file could not be opened again. Please shorten it first',
  ],
  'item-unreadable': ['{place}无法识别', '{place} can’t be read'],
  'item-incomplete': ['{place}的{what}不完整', '{place} is incomplete ({what})'],
  'parts-dropped': [
    '有 {count} 处内容无法识别，已略过：{places}',
    'Left out, because it couldn’t be read ({count}): {places}',
  ],
  'media-refused': [
    '有 {count} 个图片或视频不在流程单文件里，为安全起见没有载入，可重新选择：{places}',
    'Pictures or videos that aren’t inside the file were left out for your safety ({count}). You can choose them again: {places}',
  ],
  'the-program': ['流程单', 'the program'],
  'the-styles': ['样式与投影设置', 'styles and outputs'],
  'item-number': ['第 {number} 项', 'item {number}'],
  'item-with-title': ['第 {number} 项“{title}”', 'item {number} "{title}"'],
  items: ['项目', 'items'],
  outputs: ['屏幕配置', 'outputs'],
  lyrics: ['歌词', 'lyrics'],
  verses: ['经文', 'verses'],
  pages: ['页面', 'pages'],
  'sermon-pages': ['讲章页面', 'sermon pages'],
  points: ['要点', 'points'],
  widgets: ['小组件', 'widgets'],
  content: ['内容', 'content'],
  text: ['文字', 'text'],
  'text-and-pictures': ['文字和图片', 'text and pictures'],

  // Decks, PDF files and videos on their way into the running order.
  'office-missing': ['未找到 LibreOffice', 'LibreOffice is not installed'],
  'deck-has-password': [
    '此文件需要密码才能打开，请先另存为没有密码的文件',
    'The file has a password. Please save it without one first',
  ],
  'deck-damaged': ['此文件已损坏，或不是演示文稿', 'The file is damaged, or isn’t a slide deck'],
  'deck-unreadable': [
    'LibreOffice 无法读取此演示文稿，请用制作它的软件另存为 PDF，再导入 PDF',
    'LibreOffice can’t read this slide deck. Please save it as a PDF in the program it was made with, and import that',
  ],
  'deck-without-pages': [
    'PPT 转换完成但未生成任何图片，请检查文件是否为有效的 PPT 文件。',
    'No slide could be drawn. Please check that the file is a slide deck',
  ],
  'office-failed': [
    'LibreOffice 无法转换此文件，文件可能已损坏',
    'LibreOffice can’t convert the file. It may be damaged',
  ],
  'deck-too-slow': ['LibreOffice 转换超时（{time}ms）。', 'LibreOffice took too long for this file'],
  'pages-too-slow': ['LibreOffice 转换超时（{time}ms）', 'LibreOffice took too long for this file'],
  'office-ended-badly': ['LibreOffice 退出码异常: code={code}', 'LibreOffice ended with a fault ({code})'],
  'deck-import-failed': ['PPT 导入失败', 'The slide deck couldn’t be imported'],
  'pages-undrawable': [
    '文件有页面无法显示，可能已损坏',
    'Some pages can’t be shown. The file may be damaged',
  ],
  'pdf-missing': ['PDF 文件不存在', 'The PDF file is no longer there'],
  'pdf-has-password': [
    '此 PDF 需要密码才能打开，请先另存为没有密码的文件',
    'The PDF file has a password. Please save it without one first',
  ],
  'pdf-damaged': ['此文件已损坏，或不是 PDF 文件', 'The file is damaged, or isn’t a PDF file'],
  'pdf-unreadable': ['此 PDF 文件无法读取，可能已损坏', 'The PDF file can’t be read. It may be damaged'],
  'pdf-pages-undrawable': [
    '此 PDF 文件有页面无法显示，可能已损坏',
    'Some pages of the PDF file can’t be shown. It may be damaged',
  ],
  'pdf-incomplete': [
    'PDF 转换完成但未生成完整图片（已生成 {found}/{count}）。请检查 PDF 文件或渲染器依赖。{sample}',
    'Only {found} of {count} pages could be drawn. The PDF file may be damaged',
  ],
  'pdf-too-slow': ['PDF 处理超时（{time}ms）', 'A page of the PDF file took too long to draw'],
  'pdf-thread-ended': ['PDF 处理线程意外结束', 'The PDF file couldn’t be read. Please try again'],
  'pdf-import-failed': ['PDF 导入失败', 'The PDF file couldn’t be imported'],
  'video-missing': ['视频文件不存在: {path}', 'The video is no longer there: {path}'],
  'video-import-failed': ['视频导入失败', 'The video couldn’t be imported'],
  'getting-ready': ['准备转换...', 'Getting ready...'],
  'import-begins': ['开始导入 {kind}...', 'Getting ready...'],
  'reading-deck': ['正在将 PPT 转为 PDF（LibreOffice）...', 'Reading the slides (LibreOffice)...'],
  'deck-read': ['PPT→PDF 完成（{time}ms）', 'The slides are read'],
  'counting-pages': ['正在解析 PDF 页数...', 'Counting the pages...'],
  'pages-counted': ['已识别 {count} 页', 'Pages: {count}'],
  'splitting-pages': ['正在拆分 PDF（{count} 页）...', 'Taking the pages apart ({count})...'],
  'drawing-pages': ['正在将 PDF 转为图片...', 'Drawing the pages...'],
  'drawing-pages-with': ['正在将 PDF 转为图片（{tool}）...', 'Drawing the pages ({tool})...'],
  'drawing-page': ['正在生成图片（{done}/{count}）...', 'Drawing the pages ({done}/{count})...'],
  'drawing-page-with': [
    '正在生成图片（{tool}，{done}/{count}）...',
    'Drawing the pages ({tool}, {done}/{count})...',
  ],
  'drawing-all-with': ['正在生成图片（{tool}，{count} 页）...', 'Drawing the pages ({tool}, {count})...'],
  'pages-drawn': ['图片生成完成（{time}ms）', 'The pages are drawn'],
  'drawing-again': [
    '检测到缺页，正在使用 LibreOffice 重试...',
    'Pages are missing. Trying again with LibreOffice...',
  ],
  'arranging-pages': ['正在整理输出图片...', 'Collecting the pages...'],
  'collecting-pages': ['正在收集页面...', 'Collecting the pages...'],
  'pages-made': ['已生成 {made}/{count} 张图片', 'Pages drawn: {made}/{count}'],
  'import-took': ['导入完成（{time}ms）', 'Done'],
  'import-known': ['导入完成（命中缓存，{count} 页）', 'Done'],
  'import-done': ['导入完成：{count} 页', 'Done'],
  'opening-video': ['开始导入视频...', 'Opening the video...'],
  'reading-video': ['读取视频元数据...', 'Reading the video...'],
  'drawing-thumbnail': ['生成视频缩略图...', 'Making a small picture of it...'],
  'video-ready': ['视频导入完成', 'Done'],

  // Servers, and signing in.
  'server-unreachable': [
    '无法连接到服务器，请检查网络连接',
    'The server can’t be reached. Please check your network',
  ],
  'answer-too-late': [
    '连接超时，请检查网络后重试',
    'No answer came in time. Please check the network and try again',
  ],
  offline: ['网络连接已断开，云端资源不可用', 'Network disconnected, cloud resources unavailable'],
  'service-failed': [
    '服务暂时不可用，请稍后重试（HTTP {status}）',
    'The service isn’t available right now. Please try again later (HTTP {status})',
  ],
  'service-unavailable': [
    '服务暂时不可用，请稍后重试',
    'The service isn’t available right now. Please try again later',
  ],
  'answer-damaged': [
    '服务返回了无效数据，请稍后重试',
    'The service’s answer makes no sense. Please try again later',
  ],
  'sign-in-refused': ['请求失败', 'Something went wrong. Please try again'],
  'sign-in-broke-off': ['轮询失败', 'The sign-in broke off. Please try again'],
  'sign-in-expired': ['授权码已过期', 'The code has expired'],
  'not-verified': ['验证失败', 'The sign-in couldn’t be confirmed'],
  'not-signed-in': ['未登录', 'You are not signed in'],
  'sign-in-first': ['请先登录', 'Please sign in first'],

  // The songs on this computer.
  songs: ['歌曲', 'the songs'],
  'search-data': ['智能搜索数据', 'the search data'],
  'sync-runs': [
    '当前正在同步{target}，请稍后再试',
    'An update of {target} is under way. Please try again later',
  ],
  'song-sync-begins': ['开始同步歌曲曲库...', 'Updating the songs...'],
  'songs-synced': ['已同步 {count} 首歌曲', 'Songs updated: {count}'],
  'song-sync-done': ['歌曲曲库同步完成', 'The songs are up to date'],
  'search-data-sync-begins': ['开始下载离线智能搜索数据...', 'Downloading the search data...'],
  'vectors-synced': ['已同步 {count} 首向量', 'Songs with search data: {count}'],
  'search-data-sync-done': ['离线智能搜索数据下载完成', 'The search data is up to date'],

  // Files on their way into a cloud space.
  'version-needs-sign-in': [
    '当前登录状态已失效，无法确认云端版本',
    'You are no longer signed in, so the cloud version couldn’t be confirmed',
  ],
  'only-failed-uploads': [
    '只有失败的上传任务才可以手动重试',
    'Only uploads that have failed can be tried again',
  ],
  'upload-source-gone': [
    '本地上传源文件不存在，请重新选择文件后再试',
    'The file on this computer is gone. Please choose it again',
  ],
  'upload-needs-sign-in': [
    '当前登录状态已失效，无法刷新上传凭证',
    'You are no longer signed in, so the upload can’t go on',
  ],

  'upload-queued': ['已加入上传队列', 'Added to the upload queue'],
  'upload-begins-anew': ['已手动重试，准备上传', 'Trying again: getting ready to upload'],
  'upload-begins': ['准备上传', 'Getting ready to upload'],
  uploading: ['上传中', 'Uploading'],
  'upload-in-one': [
    '当前上传入口不接受分片签名，切换为直传模式',
    'The storage doesn’t take the file in pieces: sending it as a whole',
  ],
  'upload-in-one-failed': ['直传失败', 'The file couldn’t be sent as a whole'],
  'upload-goes-on': ['已刷新上传凭证，准备继续上传', 'The upload’s permission was renewed: going on'],
  'upload-being-confirmed': ['正在确认版本', 'Confirming the version'],
  'upload-done': ['上传完成', 'Upload complete'],
  'upload-cancelled': ['上传已取消', 'The upload was cancelled'],
  'upload-unknown': ['上传任务不存在', 'This upload no longer exists'],
  'upload-source-missing': [
    '本地上传源文件不存在，请重新选择文件或重新保存后再试',
    'The file on this computer is gone. Please choose it again, or save once more',
  ],
  'upload-source-changed': [
    '本地上传源文件已被更改，请重新选择文件后再试',
    'The file on this computer has changed. Please choose it again',
  ],
  'upload-source-unreadable': [
    '无法读取本地上传源文件，请检查它所在的磁盘后重试',
    'The file can’t be read. Please check the disk that it is on',
  ],
  'upload-recorded-twice': [
    '版本记录似乎已经存在，请刷新云端文件列表确认结果',
    'This version seems to be in the cloud already. Please refresh the list of files and see',
  ],
  'upload-sign-in-ended': [
    '登录状态已失效或上传凭证无效，请重新登录后重试',
    'Your sign-in has ended. Please sign in again and try once more',
  ],
  'upload-not-renewed': [
    '登录状态已失效或上传凭证过期，刷新失败：{reason}',
    'Your sign-in or the upload’s permission has ended, and there was no new one: {reason}',
  ],
  'upload-renewed': ['上传凭证已刷新，准备重试', 'The upload’s permission was renewed. Trying again'],
  'upload-tried-again': ['{reason}，{seconds} 秒后重试', '{reason}. Trying again in {seconds} seconds'],
  'upload-given-up': [
    '{reason}，自动重试已达上限（{count} 次），{advice}',
    '{reason}. It was tried again {count} times. {advice}',
  ],
  'cloud-file-busy': ['云端文件当前被占用', 'Somebody else is using the file in the cloud'],
  'cloud-not-working': ['云端服务暂时不可用', 'The cloud isn’t working at the moment'],
  'line-broken': ['网络连接异常', 'The network isn’t working'],
  'upload-interrupted': ['上传中断', 'The upload was interrupted'],
  'try-again-later': ['请稍后手动重试', 'Please try again later'],
  'check-line-or-try-later': ['请检查网络或稍后手动重试', 'Please check the network or try again later'],

  // Files of the cloud that a programme shows.
  'cloud-reference-invalid': ['云端资源引用无效', 'The file in the cloud can’t be found'],
  'file-not-given': ['下载失败: {status}', 'The file couldn’t be downloaded ({status})'],
  'download-address-invalid': ['下载地址无效', 'The file couldn’t be downloaded: its address is wrong'],
  'nothing-to-download': ['缺少可下载的流程单内容', 'There is no program to download'],
  'no-window': ['无可用窗口', 'There is no window to ask in'],
  'no-download-address': ['获取下载 URL 失败: {status}', 'The cloud doesn’t give out the file ({status})'],
  'download-failed': ['下载资源失败', 'The file couldn’t be downloaded'],
  'download-damaged': [
    '下载数据校验失败: 期望 {expected}，实际 {actual}',
    'The file arrived damaged. Please try again',
  ],
  'not-announced': ['upload-shared 失败: {reason}', 'The cloud didn’t take the file: {reason}'],
  'not-sent': ['上传资源失败: {reason}', 'The file couldn’t be sent to the cloud: {reason}'],
  'not-placed': ['确认上传失败: {reason}', 'The cloud didn’t take the file: {reason}'],
  'background-not-announced': ['上传失败: {reason}', 'The cloud didn’t take the background: {reason}'],
  'background-not-sent': ['上传文件失败: {reason}', 'The background couldn’t be sent to the cloud: {reason}'],
  'background-not-placed': ['注册背景失败: {reason}', 'The cloud didn’t take the background: {reason}'],
  'favourite-not-kept': ['收藏更新失败', 'The favorites couldn’t be changed'],
  'lock-answer-damaged': [
    '锁续租响应无效',
    'The cloud didn’t say whether the file is still reserved for you',
  ],
  'presets-need-published': [
    '仅平台已发布背景支持保存样式预设',
    'Presets can only be saved for backgrounds that everybody has',
  ],
  'preset-background-gone': [
    '当前背景的目录映射已失效，请在背景面板重新点选该背景后再试',
    'This background has changed. Please choose it again in the list of backgrounds and try again',
  ],
  'presets-stay-published': [
    '仅平台已发布背景支持删除样式预设',
    'Presets can only be deleted for backgrounds that everybody has',
  ],
  'type-unsupported': ['不支持的文件类型: {type}', 'Files of this type can’t be used: {type}'],
  'status-and-reason': ['{status} {reason}', '{reason}'],
  'reason-and-details': ['{reason}\n{details}', '{reason}\n{details}'],

  // Services for texts and pictures by AI.
  'base-url-unreachable': [
    '无法连接到该地址，请检查 Base URL 和网络',
    'This address can’t be reached. Please check the Base URL and the network',
  ],
  'base-url-of-page': [
    '该地址返回的是网页，请检查 Base URL',
    'This is the address of a web page. Please check the Base URL',
  ],
  'base-url-nonsense': [
    '服务返回了无效数据，请检查 Base URL',
    'The service’s answer makes no sense. Please check the Base URL',
  ],
  'connection-broke-off': [
    '连接中断，请检查网络后重试',
    'The connection broke off. Please check the network and try again',
  ],
  'request-failed': ['请求失败: {reason}', 'The request failed: {reason}'],
  'ai-answered-in-prose': [
    'AI 没有按要求的格式回复，请重试，或换一个模型',
    'The AI service didn’t answer in the form that was asked for. Please try again, or choose another model',
  ],
  'ai-named-no-questions': [
    'AI 的回复中没有检索内容，请重试',
    'The AI service didn’t say what to look for. Please try again',
  ],
  'ai-arranged-no-songs': [
    'AI 的回复中没有歌曲安排，请重试',
    'The AI service proposed no songs. Please try again',
  ],
  'template-missing': ['崇拜模板不存在: {id}', 'This kind of service isn’t known: {id}'],
  'arrangement-cancelled': ['编排已取消', 'The arrangement was cancelled'],
  'analysis-failed': ['分析失败', 'The picture couldn’t be analyzed'],
  'ai-key-unsendable': [
    'API Key 里有中文、全角或看不见的字符，请删去',
    'The API key has letters in it that no key has, perhaps invisible ones. Please remove them',
  ],
  'ai-key-missing': ['{provider} API Key 未配置', 'There is no API key for {provider}'],
  'azure-incomplete': ['Azure OpenAI 配置不完整', 'The settings for Azure OpenAI are incomplete'],
  'ai-said-nothing': ['AI 返回了空回复', 'The AI service gave an empty answer'],

  // Fonts, backgrounds and texts from files.
  'import-failed': ['导入失败', 'The import failed'],
  'font-unsupported': [
    '不支持的字体格式，请使用 .ttf, .otf, .woff 或 .woff2 文件',
    'Fonts of this kind can’t be used. Please choose a .ttf, .otf, .woff or .woff2 file',
  ],
  'font-known': ['同名字体文件已存在', 'There is a font file of this name already'],
  'importing-picture': ['开始导入图片...', 'Opening the picture...'],
  'importing-pasted-picture': ['开始导入剪贴板图片...', 'Taking the pasted picture...'],
  copying: ['正在复制文件...', 'Copying the file...'],
  'looking-at-picture': ['正在分析图片...', 'Reading the picture...'],
  'looking-at-video': ['正在分析视频...', 'Reading the video...'],
  'drawing-small-picture': ['正在生成缩略图...', 'Making a small picture of it...'],
  imported: ['导入完成', 'Done'],
  'sermon-too-long': ['讲章文件的文字过多，无法打开', 'The sermon is too long to open'],
  'not-a-text': ['这不是文本文件', 'This is not a text file'],
  'sermon-unsaved': [
    '编辑窗口不在，讲章还没有保存',
    'The editor window isn’t there, so the sermon isn’t saved yet',
  ],
  'phone-service-runs': ['服务器已在运行', 'The service for phones runs already'],
  'phones-not-back': [
    '手机同步服务未能重新启动，请在“网页同步”中启动',
    'The sync service for phones has not started again. Please start it under "Web Sync"',
  ],

  // Which program the system opens programme files with.
  'association-unknown-here': [
    '当前平台不支持自动检测 .qz 文件关联',
    'On this system Selvane can’t tell which program opens .qz files',
  ],
  'association-impossible-here': ['当前平台不支持此操作', 'This can’t be done on this system'],
  'association-needs-installation': [
    '开发环境仅支持检测流程，自动注册请在打包版本中使用',
    'Only an installed copy of Selvane can register itself for .qz files',
  ],
  'association-check-failed': ['检测失败: {reason}', 'The check failed: {reason}'],
  'association-chosen': ['当前系统默认由 Selvane 打开 .qz 文件', 'Selvane opens .qz files on this computer'],
  'association-chosen-other': [
    '当前系统默认应用不是 Selvane',
    'Another program opens .qz files on this computer',
  ],
  'association-missing': ['.qz 扩展尚未建立系统关联', 'No program is registered for .qz files yet'],
  'association-found': ['检测到 .qz 关联指向 Selvane', 'Selvane is registered for .qz files'],
  'association-found-other': [
    '检测到 .qz 关联，但未指向当前 Selvane',
    'Another program, or another copy of Selvane, is registered for .qz files',
  ],
  'association-done': ['已完成 .qz 文件关联', 'Selvane opens .qz files from now on'],
  'association-settings-open': [
    '开发环境不支持自动关联，已打开系统默认应用设置',
    'This copy can’t register itself. Please choose Selvane in the system’s settings, which are open now',
  ],
  'association-by-hand': [
    '开发环境不支持自动关联，请手动在系统默认应用中设置 .qz 的打开方式',
    'This copy can’t register itself. Please choose Selvane for .qz files in the system’s settings',
  ],
  'association-failed-settings-open': [
    '自动关联未生效，已打开系统默认应用设置',
    'The system kept its choice. Please choose Selvane in its settings, which are open now',
  ],
  'association-failed-by-hand': [
    '自动关联未生效，请手动在系统默认应用中设置 .qz 的打开方式',
    'The system kept its choice. Please choose Selvane for .qz files in its settings',
  ],

  // Programmes that people send from their phones.
  'sent-too-many': [
    '正在处理其他文件，请稍后再试',
    'Other files are being opened. Please try again in a moment',
  ],
  'sent-from-elsewhere': [
    '请从本机的上传页面发送文件',
    'Please send the file from the page that this computer shows',
  ],
  'sent-with-wrong-password': ['密码错误', 'Incorrect password'],
  'sent-no-program': ['只支持 .qz 文件', 'Only .qz files can be sent'],
  'sent-not-opened': ['加载失败: {reason}', 'The program couldn’t be opened: {reason}'],
  'sent-too-much': [
    '收到的文件太多，请重新启动电脑上的 Selvane 后再发送',
    'Too many files have arrived. Please start Selvane on the computer anew, then send it again',
  ],
  'sent-too-large': ['文件过大，最大支持 500 MB', 'The file is too large: 500 MB at most'],
  'sent-without-room': ['电脑的磁盘空间不足', 'The disk of the computer is full'],
  'sent-not-written': ['上传写入失败', 'The computer couldn’t write the file to its disk'],

  // Newer versions of the program.
  'update-server-unreachable': [
    '无法检查更新，请确认网络后再试',
    'The update server can’t be reached. Please check your network and try again',
  ],
  'update-damaged': [
    '更新文件已损坏或没有下载完整，请再试一次',
    'The update is damaged or was not downloaded completely. Please try again',
  ],
  'update-incomplete': ['更新文件不完整', 'The update is incomplete. Please try again later'],
  'update-forged': [
    '更新信息的签名无效',
    'The update does not come from the makers of Selvane, so it was not installed',
  ],
  'update-address-insecure': ['更新地址必须使用 HTTPS', 'The address for updates is not secure'],
  'update-not-started': [
    '版本 {version} 没有启动成功，已换回原来的版本',
    'Version {version} did not start, so the one before it is back',
  ],
  'update-cut-short': [
    '版本 {version} 第一次启动时被中断，已换回原来的版本，可以再次更新',
    'The first start of version {version} was cut short, so the one before it is back. You can update again',
  ],
  'no-update': ['没有可下载的更新', 'There is no update to download'],
  'update-after-service': [
    '正在投影，请在聚会结束后安装',
    'A service is on the screens. Please install the update after it',
  ],
} as const satisfies Readonly<Record<string, readonly [chinese: string, english: string]>>
