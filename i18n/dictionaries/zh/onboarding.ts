import type { UiDictionary } from '../ui-dictionary';

export const onboarding: UiDictionary['onboarding'] = {
  welcome: {
    intro: {
      title: '欢迎使用 Glimbra',
      description: '面向开发者的专业 AI 图标生成器',
      highlight: '为 iOS、Android、网站等平台打造完美图标',
      features: {
        freeEditor: {
          title: '免费图标编辑器',
          description: '图标形状、背景样式，精细可调',
        },
        allPlatforms: {
          title: '多平台导出',
          description: 'iOS、Android、网站及 10 多种开发平台',
        },
        aiGeneration: {
          title: 'AI 创作',
          description: '用 SeedDream、NanoBanana 等模型创作图标',
        },
      },
    },
    step1: {
      title: '灵活的样式',
      description: '用强大的样式编辑器，全面掌控图标外观',
      highlight: '所有样式功能完全免费',
      features: {
        advancedEditing: {
          title: '高级编辑',
          description: '快速调整样式，一键移除背景',
        },
        flexibleAdjustment: {
          title: '自由调整',
          description: '多层背景、长阴影等效果轻松搞定',
        },
        unlimitedExports: {
          title: '无限导出',
          description: '不限次数，没有水印，永久免费',
        },
      },
    },
    step2: {
      title: '云同步',
      badge: '账号',
      description: '素材安全存储在云端，任何设备都能访问',
      highlight: '素材、设置和导出历史无缝同步',
      features: {
        secureVault: {
          title: '素材同步',
          description: '随时随地使用你的全部素材',
        },
        historyRecall: {
          title: '设置同步',
          description: '换了新设备也能马上开工',
        },
        seamlessSync: {
          title: '导出历史同步',
          description: '一键恢复以前的作品',
        },
      },
    },
    step3: {
      title: 'AI 图标创作',
      badge: '积分',
      description: '使用当下最受欢迎的 AI 模型创作',
      highlight: '版权归你所有，可免费商用',
      features: {
        textToVision: {
          title: '用途与风格混搭',
          description: '自由组合，创作独一无二的图标',
        },
        instantIteration: {
          title: '前沿 AI 模型*',
          description: '由 GPT Image 2.6 Flare 与 Sunburst、SeedDream 5.0、Nano Banana 2.1 和 FLUX 3 提供支持',
        },
        premiumQuality: {
          title: 'AI 重绘',
          description: '用 AI 快速迭代你的设计',
        },
      },
    },
    aiModelFootnote: '* AI 模型服务由第三方提供',
    actions: {
      exploreFeatures: '了解功能',
      continue: '继续',
      createIcon: '立即创作图标',
      createIconWithInvitation: '我有邀请码',
      exploreAsGuest: '以访客身份体验',
      exploreAsGuestNoInvitation: '没有邀请码，以访客身份体验',
    },
  },
};

export const tutorial: UiDictionary['tutorial'] = {
  stepOf: '第 {current} 步，共 {total} 步',
  skip: '跳过教程',
  finish: '完成',
  startTutorial: '开始教程',
  restartTutorial: '重新开始教程',
  restartTutorialDescription: '一步步学会使用图标生成器。',
  steps: {
    materials: {
      title: '上传图片',
      description: '先上传一张图片，或从最近素材中选择。也可以拖放或从剪贴板粘贴。',
    },
    preview: {
      title: '预览图标',
      description: '在这里实时查看图标。你可以切换实时和渲染模式、放大缩小，或更换背景。',
    },
    styleEditor: {
      title: '自定义样式',
      description: '调整图标的缩放、形状、旋转、阴影和背景图层，每次改动都会立即显示在预览中。',
    },
    platforms: {
      title: '选择目标平台',
      description: '选择需要图标的平台。至少选择一个平台后才能设置导出选项，各平台的尺寸要求不同。',
    },
    exportOptions: {
      title: '设置导出',
      description: '生成图标前，先设置导出倍率（1x–4x）、格式（PNG/WebP）和优化选项。',
    },
    exportButton: {
      title: '生成图标',
      description: '点击这里生成并下载 ZIP 文件，其中包含所选尺寸和格式的全部图标。',
    },
    aiGenerator: {
      title: 'AI 图标生成',
      description: '用文字描述，让 AI 生成独特的图标。有多种 AI 模型和风格可选。',
    },
  },
};
