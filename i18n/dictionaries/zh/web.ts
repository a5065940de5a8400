import type { UiDictionary } from '../ui-dictionary';

export const landing: UiDictionary['landing'] = {
  nav: {
    downloads: '下载',
    pricing: '价格',
    faq: '常见问题',
    languageLabel: '语言',
    openMenu: '打开菜单',
    closeMenu: '关闭菜单',
  },
  actions: {
    getStarted: '开始使用',
    useDesktop: '下载应用',
  },
  hero: {
    title: 'Glimbra',
    subtitleLine1: '一张图片',
    subtitleSeparator: '，',
    subtitleLine2: '搞定所有应用图标',
  },
  editorShowcase: {
    titleLine1: '一次设计，',
    titleHighlight: '处处可用',
    descriptionLines: [
      '调整形状、阴影和背景，改动即时可见。',
      '选好平台，就能得到全部尺寸，文件名和目录都符合项目要求。',
      '编辑器免费使用，没有水印，不限导出次数。',
    ],
    platforms: {
      web: '网站与 PWA',
      mobile: '移动端',
      desktop: '桌面端',
      frameworks: '开发框架',
    },
  },
  aiFeatures: {
    headingPrefix: '还没有图？',
    headingHighlight: '说出来就行',
    description: '说说你的应用是做什么的，再选个风格，Glimbra 就会画出可以直接编辑的图标。',
    cards: {
      mix: {
        title: '用途与风格混搭',
        description: '先定图标的用途，再从扁平到黏土等众多风格中挑一个。',
      },
      models: {
        title: '多种模型可选',
        description: '从领先的图像模型中任选。创作之前，就能看到每张图片的消耗。',
      },
      iteration: {
        title: '想改哪里改哪里',
        description: '告诉 AI 要改什么，其余保持不变。每个版本都会留在素材库里。',
      },
    },
    examplesTitle: '用 Glimbra 创作',
    galleryAlt: [
      '天气应用图标：云后的太阳',
      '音乐应用图标：光泽黑胶唱片',
      '相机应用图标：黏土相机',
      '笔记应用图标：折角的纸',
      '竞速游戏图标：低多边形赛车',
      '解谜游戏图标：像素方块',
      '财务应用图标：上升的曲线',
      '旅行应用图标：剪纸山峰',
      '美食应用图标：水彩碗',
      '聊天应用图标：玻璃对话气泡',
    ],
  },
  pricingPreview: {
    headingPrefix: '编辑器免费，',
    headingHighlight: '只为 AI 付费',
    creditsTitle: '一次性积分',
    creditsDescription: '买一次，想用时再用，永不过期。',
    bonusLabel: '奖励',
    creditsLabel: '积分',
    vatLabel: '不含增值税',
  },
  faq: {
    title: '常见问题',
    questions: [
      {
        question: 'Glimbra 收费吗？',
        answer: '编辑和导出图标免费。用 AI 创作和编辑图片会消耗积分，积分一次性购买，永不过期。',
      },
      {
        question: '图标可以商用吗？',
        answer: '可以。你创作的图标归你所有，可免费商用。',
      },
      {
        question: '我的图片存在哪里？',
        answer: '存在你的设备上。登录后还会同步到你的账号。上传的图片可以关闭同步，AI 创作的图片则始终保存在账号中。',
      },
    ],
  },
  miniEditor: {
    shape: '形状',
    radius: '圆角半径',
    iconScale: '缩放',
    backgroundGradient: '背景',
    start: '起点',
    end: '终点',
  },
  mobilePrompt: {
    title: '请在电脑上继续',
    description: '图标编辑器需要更大的屏幕。复制链接，到电脑上打开吧。',
    copyLink: '复制链接',
    continueBrowsing: '继续浏览',
  },
  downloadPage: {
    metadata: {
      title: 'Glimbra App',
      description:
        '下载 Glimbra，支持 Windows、macOS 和 Linux。一张图片，即可在项目文件夹中生成应用需要的全部图标文件。',
      openGraphDescription: '一张图片，搞定所有应用图标。支持 Windows、macOS 和 Linux 的免费图标编辑器。',
      twitterDescription: '一张图片，搞定所有应用图标。支持 Windows、macOS 和 Linux 的免费图标编辑器。',
      imageAlt: 'Glimbra 编辑器，显示一个应用图标和它的各平台尺寸',
    },
    schemaDescription: '将图片设计成应用图标，并导出各平台所需全部尺寸和文件的桌面应用。',
    hero: {
      title: 'Glimbra App',
      status: '支持 Windows、macOS 和 Linux',
      downloadButton: '下载',
      comingSoonButton: '即将推出',
      description: '在电脑上使用完整的图标编辑器，图标直接写入你的项目。',
    },
    features: {
      headingPrefix: '为桌面',
      headingHighlight: '而生',
      description: '直接使用你自己的文件和工具。编辑和导出无需联网。',
      items: {
        mcp: {
          title: '与 AI 智能体协作',
          description: '通过内置的 MCP 服务器，编程智能体可以替你设计和导出图标。',
        },
        ai: {
          title: 'AI 在本机运行',
          description: '在自己的电脑上移除背景，不消耗积分，也不用上传图片。',
        },
        storage: {
          title: '文件留在你手中',
          description: '图片、项目和导出历史都存在你的电脑上，同步什么由你决定。',
        },
      },
    },
  },
  footer: {
    downloads: '下载',
    pricing: '价格',
    privacyPolicy: '隐私政策',
    termsOfService: '服务条款',
    faq: '常见问题',
    support: '客服',
    copyright: '© Glimbra 保留所有权利。',
  },
};

export const mobile: UiDictionary['mobile'] = {
  title: 'Glimbra 需要更大的屏幕',
  description: '图标编辑器为电脑设计，请在电脑上打开 Glimbra 创作图标。',
  bannerDescription: '在电脑上打开 Glimbra，即可使用完整编辑器。',
  features: {
    step1: {
      title: '添加图片',
      description: '用自己的作品，或让 AI 来画。',
    },
    step2: {
      title: '设计样式',
      description: '调整形状、阴影和背景。',
    },
    step3: {
      title: '导出所有尺寸',
      description: '一次得到各平台的全部图标文件。',
    },
  },
};

export const siteMode: UiDictionary['siteMode'] = {
  maintain: {
    title: '马上回来',
    description: '我们正在维护 Glimbra，请过几分钟再试。',
    refresh: '刷新',
  },
};

export const outdatedBrowser: UiDictionary['outdatedBrowser'] = {
  message: '请更新浏览器，以确保功能正常',
};
