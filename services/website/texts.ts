/** A heading over a paragraph, or over a list. */
export interface Section {
  /**
   * Plain text, not markup: sectionHtml escapes it, so a tag written here would show up as letters
   * on the page.
   */
  readonly heading: string
  /**
   * The type alone decides the form: a string becomes one paragraph, an array a list with one item
   * for each entry. An array with a single entry is still a list.
   */
  readonly text: string | readonly string[]
}

export interface SitePage {
  /**
   * Identifies the page in each language, so translations keep it unchanged. It goes into the
   * links as it stands, and pageHtml compares it to leave out the link from a page to itself.
   */
  readonly path: string
  /**
   * Used up to three times: after "Selvane — " in the page's title, as the text of links from the
   * other pages, and as the opening line where there is no intro.
   */
  readonly title: string
  /**
   * Only a missing intro falls back to the title, as on the changelog, which opens with
   * "Changelog". An empty string would count as an intro and leave the opening line blank.
   */
  readonly intro?: string
  /**
   * A page without sections gets an empty article. The first page has none of its own;
   * welcomeFriend gives it exactly one when somebody comes with an invitation.
   */
  readonly sections?: readonly Section[]
}

export interface Site {
  /**
   * A language tag, handed to the layout together with the page's title.
   */
  readonly language: string
  /** for whoever follows an invitation's link; `{code}` stands for its code */
  readonly invited: { readonly heading: string; readonly text: readonly string[] }
  /**
   * The order is part of the contract. The page for "/" has to stay first, because welcomeFriend
   * builds on pages[0], and each page needs the same position in both languages, because routes
   * find it by the index of the English one. For example, "/changelog" has index 2: with a new
   * page put at index 1 in Chinese only, Chinese readers would get the quick start there. A page
   * added at the end in Chinese only would be linked but have no route.
   */
  readonly pages: readonly SitePage[]
}

/**
 * The annotation checks the shape of the pages, but not that they match the English ones in
 * number, order or path; that has to be kept by hand. The privacy page makes exact statements,
 * such as the 800 characters of a sermon that are sent, so a change to what the features send has
 * to reach this text and its English counterpart.
 */
const chinese: Site = {
  language: 'zh-CN',
  invited: {
    heading: '您收到了一份邀请',
    text: [
      '请向邀请您的人要一份 Selvane，装到您的电脑上',
      '打开 Selvane，点“登录”，在随后的网页上注册',
      '网页问到邀请码时，请输入：{code}',
    ],
  },
  pages: [
    {
      path: '/',
      title: '官方网站',
      intro: '专为教会敬拜设计的投影软件。把经文、诗歌、讲章和图片放进一张流程单，一个按键走完整场聚会。',
    },
    {
      path: '/quick-start',
      title: '快速上手',
      intro: '十分钟，从空白到第一次投影。',
      sections: [
        {
          heading: '1. 排好流程单',
          text: '在右侧点“使用流程模板”，选一种聚会。每一行是聚会的一个环节，拖动就能改变次序。',
        },
        {
          heading: '2. 填写内容',
          text: [
            '双击一行的空白处，在左侧填写：诗歌粘贴歌词，用空行分屏；经文输入“约 3:16”即可',
            '讲章、PPT、PDF、图片和视频可以直接导入',
            '中间的预览就是会众将看到的画面',
          ],
        },
        {
          heading: '3. 投影',
          text: '接好投影机，按 F5。用 ↑ ↓ 翻页，F7 清屏，Esc 关闭投影。聚会前请从头到尾试投一遍。',
        },
        {
          heading: '4. 保存',
          text: [
            '按 Ctrl+S 存成 .qz 文件，可以带到另一台电脑上打开',
            '视频、讲章里的图片、单独一页的背景和导入的字体不在文件里，请一起带过去；保存时会列出它们的名称',
          ],
        },
      ],
    },
    {
      path: '/changelog',
      title: '更新日志',
      sections: [
        {
          heading: '0.1.0',
          text: [
            '流程单：经文、诗歌、公告、PPT、PDF、视频、图片和讲章',
            '多屏投影：会堂、返送等每块屏幕都有自己的画面和样式',
            '背景、文字样式、过渡效果，以及倒计时等小组件',
            '流程单存为 .qz 文件；意外退出后可以继续编辑',
          ],
        },
      ],
    },
    {
      path: '/policies/terms-of-use',
      title: '用户协议',
      sections: [
        { heading: '您的内容', text: '您制作的流程单和导入的文件都属于您。' },
        {
          heading: '他人的作品',
          text: '歌词、圣经译本、图片、视频和字体可能受版权保护。请只投影和分享您有权使用的内容。',
        },
        {
          heading: '使用前请试投',
          text: '软件按现状提供，不保证在每台电脑和投影机上都没有问题。聚会之前，请先把流程单从头到尾投一遍。',
        },
      ],
    },
    {
      path: '/policies/privacy-policy',
      title: '隐私政策',
      sections: [
        {
          heading: '账号',
          text: '您的邮箱、姓名、头像和已登录的设备保存在提供此页面的服务中。没有另外设置服务器时，它就在您自己的电脑上。解绑设备后，该设备的登录立即失效。',
        },
        {
          heading: '文件',
          text: '流程单和媒体文件留在您的电脑上，除非您自己把它们保存到云端空间。',
        },
        {
          heading: 'AI 服务',
          text: [
            '只有您自己在“设置 › AI 服务”中填好服务商，并使用下面的功能时，内容才会发送给那个服务商',
            '讲章助手：您与它的对话、主题经文、讲道类型，以及讲章正文开头的 800 字；写在正文之前的预备不会发送',
            '选歌和诗歌编排：您写下的主题和要求，以及候选诗歌的歌词',
            '背景分析：要分析的那张图片',
          ],
        },
        {
          heading: '匿名使用统计',
          text: '统计只涉及哪些功能被使用，不包含姓名、邮箱或流程单的内容。您可以随时在“设置 › 关于”中关闭。',
        },
      ],
    },
  ],
}

/**
 * Its pages also decide which paths exist, whatever language is shown, so a page removed here
 * loses its route in Chinese, too. In the invitation, a code such as AB12 turns the last line into
 * "enter AB12". Only the first {code} of a line is filled in, so a line can't name it twice.
 */
const english: Site = {
  language: 'en',
  invited: {
    heading: 'You are invited',
    text: [
      'Ask whoever invited you for a copy of Selvane, and install it on your computer',
      'Open Selvane, choose “Sign in”, and fill in the page that follows',
      'When it asks for an invitation code, enter {code}',
    ],
  },
  pages: [
    {
      path: '/',
      title: 'Website',
      intro:
        'Projection software made for church worship. Scripture, songs, sermons and pictures in one running order, and one key to walk through the whole service.',
    },
    {
      path: '/quick-start',
      title: 'Quick start',
      intro: 'From an empty window to the first page on the wall in ten minutes.',
      sections: [
        {
          heading: '1. Lay out the service',
          text: 'At the right, start from a template. Each row is one part of the service; drag rows to change their order.',
        },
        {
          heading: '2. Fill it',
          text: [
            'Double-click an empty spot in a row and write at the left: paste lyrics with an empty line between pages, type “John 3:16” for a passage',
            'Sermons, slide decks, PDF files, pictures and videos are imported as they are',
            'The preview in the middle is what the congregation will see',
          ],
        },
        {
          heading: '3. Project',
          text: 'Connect the projector and press F5. ↑ and ↓ turn pages, F7 clears the screen, Esc closes the projection. Walk through everything once before the service.',
        },
        {
          heading: '4. Save',
          text: [
            'Ctrl+S writes a .qz file that opens on another computer, too',
            'Videos, pictures in sermons, backgrounds of single pages and imported fonts are not in the file: take them along. Saving tells you their names',
          ],
        },
      ],
    },
    {
      path: '/changelog',
      title: 'Changelog',
      sections: [
        {
          heading: '0.1.0',
          text: [
            'A running order of Scripture, songs, announcements, slide decks, PDFs, videos, pictures and sermons',
            'Several screens at once, each with its own picture and style',
            'Backgrounds, text styles, transitions, and widgets such as a countdown',
            'Programmes are saved as .qz files, and survive an unexpected end',
          ],
        },
      ],
    },
    {
      path: '/policies/terms-of-use',
      title: 'Terms of Service',
      sections: [
        { heading: 'What is yours', text: 'The programmes you make and the files you import belong to you.' },
        {
          heading: 'What belongs to others',
          text: 'Lyrics, Bible translations, pictures, videos and fonts may be under copyright. Project and share only what you have the right to use.',
        },
        {
          heading: 'Try it before the service',
          text: 'The software comes as it is, without a promise that it works with every computer and projector. Run through your programme once before people arrive.',
        },
      ],
    },
    {
      path: '/policies/privacy-policy',
      title: 'Privacy Policy',
      sections: [
        {
          heading: 'Your account',
          text: 'Your e-mail address, name, picture and signed-in devices are kept by the service that shows you this page. Unless another server was set up, that is your own computer. Unbinding a device ends its sign-in at once.',
        },
        {
          heading: 'Your files',
          text: 'Programmes and media stay on your computer, unless you save them to a cloud space yourself.',
        },
        {
          heading: 'AI services',
          text: [
            'Nothing is sent until you have entered a provider under Settings › AI Services and use one of these features. That provider then gets:',
            'Sermon assistant: your conversation with it, the passage, the way of preaching and the first 800 characters of the sermon itself, never the notes that you made before it',
            'Song advice and arrangement: the theme and the wishes that you write, and lyrics of the songs to choose from',
            'Background analysis: the picture in question',
          ],
        },
        {
          heading: 'Anonymous usage statistics',
          text: 'They are about which features are used, never about names, addresses or what a programme contains. You can turn them off at any time under Settings › About.',
        },
      ],
    },
  ],
}

/**
 * The routes read the english entry by name, while the object as a whole goes to
 * inReadersLanguage, so a renamed key has to be followed there.
 */
export const site = { chinese, english }
