/** The web edition's pages: landing and download page, notices for phones, old browsers and maintenance. */

export const landing = {
  nav: {
    downloads: 'Download',
    pricing: 'Pricing',
    faq: 'FAQ',
    languageLabel: 'Language',
    openMenu: 'Open menu',
    closeMenu: 'Close menu',
  },
  actions: {
    getStarted: 'Get Started',
    useDesktop: 'Get the App',
  },
  hero: {
    title: 'Glimbra',
    subtitleLine1: 'One image in',
    subtitleSeparator: ',',
    subtitleLine2: 'every app icon out',
  },
  editorShowcase: {
    titleLine1: 'Style it once,',
    titleHighlight: 'ship it everywhere',
    descriptionLines: [
      'Set the shape, shadow and background, and see the icon change as you work.',
      'Pick your platforms and get every size, with the file names and folders your project expects.',
      'The editor is free, with no watermark and no export limit.',
    ],
    platforms: {
      web: 'Web & PWA',
      mobile: 'Mobile',
      desktop: 'Desktop',
      frameworks: 'Frameworks',
    },
  },
  aiFeatures: {
    headingPrefix: 'No artwork yet?',
    headingHighlight: 'Describe it',
    description: 'Say what your app does and pick a style. Glimbra draws icons that are ready for the editor.',
    cards: {
      mix: {
        title: 'Purpose meets style',
        description: 'Combine what the icon is for with one of many styles, from flat to clay.',
      },
      models: {
        title: 'A choice of models',
        description: 'Choose from leading image models. You see what an image costs before you create it.',
      },
      iteration: {
        title: 'Change one thing',
        description: 'Tell the AI what to change and keep the rest. Every version stays in your library.',
      },
    },
    examplesTitle: 'Made with Glimbra',
    galleryAlt: [
      'Weather app icon with a sun behind a cloud',
      'Music app icon with a glossy vinyl record',
      'Camera app icon made of clay',
      'Notes app icon with a folded sheet of paper',
      'Racing game icon with a low poly car',
      'Puzzle game icon with pixel art blocks',
      'Finance app icon with a rising line',
      'Travel app icon with a paper cut mountain',
      'Food app icon with a watercolor bowl',
      'Chat app icon with a glass speech bubble',
    ],
  },
  pricingPreview: {
    headingPrefix: 'The editor is free.',
    headingHighlight: 'Pay only for AI',
    creditsTitle: 'One-time credits',
    creditsDescription: 'Buy credits once and use them whenever you like. They never expire.',
    bonusLabel: 'bonus',
    creditsLabel: 'credits',
    vatLabel: 'excl. VAT',
  },
  faq: {
    title: 'Questions and answers',
    questions: [
      {
        question: 'What does Glimbra cost?',
        answer:
          'Editing and exporting icons is free. Creating and editing images with AI uses credits, which you buy once and which never expire.',
      },
      {
        question: 'May I use the icons commercially?',
        answer: 'Yes. The icons you create are yours, and commercial use is free.',
      },
      {
        question: 'Where are my images stored?',
        answer:
          'On your device. When you sign in, they are also synced to your account. You can turn this off for images you upload; images made with AI are always kept in your account.',
      },
    ],
  },
  miniEditor: {
    shape: 'Shape',
    radius: 'Radius',
    iconScale: 'Scale',
    backgroundGradient: 'Background',
    start: 'Start',
    end: 'End',
  },
  mobilePrompt: {
    title: 'Continue on your computer',
    description: 'The icon editor needs a larger screen. Copy the link and open it on your computer.',
    copyLink: 'Copy Link',
    continueBrowsing: 'Continue Browsing',
  },
  downloadPage: {
    metadata: {
      title: 'Glimbra App',
      description:
        'Download Glimbra for Windows, macOS and Linux. Turn one image into every icon file your app needs, right in your project folder.',
      openGraphDescription: 'One image in, every app icon out. Free icon editor for Windows, macOS and Linux.',
      twitterDescription: 'One image in, every app icon out. Free icon editor for Windows, macOS and Linux.',
      imageAlt: 'The Glimbra editor with an app icon and its platform sizes',
    },
    schemaDescription:
      'Desktop application that styles an image as an app icon and exports every size and file that each platform requires.',
    hero: {
      title: 'Glimbra App',
      status: 'For Windows, macOS and Linux',
      downloadButton: 'Download',
      comingSoonButton: 'Coming Soon',
      description: 'The complete icon editor on your computer. It writes icons straight into your project.',
    },
    features: {
      headingPrefix: 'At home',
      headingHighlight: 'on your desktop',
      description: 'Work with your own files and tools. Editing and exporting need no connection.',
      items: {
        mcp: {
          title: 'Works with your AI agent',
          description: 'Coding agents can style and export icons for you through the built-in MCP server.',
        },
        ai: {
          title: 'AI on your own machine',
          description: 'Remove backgrounds on your computer, without credits and without uploading the image.',
        },
        storage: {
          title: 'Your files stay with you',
          description: 'Images, projects and export history are stored on your computer. You decide what is synced.',
        },
      },
    },
  },
  footer: {
    downloads: 'Download',
    pricing: 'Pricing',
    privacyPolicy: 'Privacy Policy',
    termsOfService: 'Terms of Service',
    faq: 'FAQ',
    support: 'Support',
    copyright: '© Glimbra. All rights reserved.',
  },
};

export const mobile = {
  title: 'Glimbra needs a larger screen',
  description: 'The icon editor is made for computers. Open Glimbra there to create your icons.',
  bannerDescription: 'For the full editor, open Glimbra on your computer.',
  features: {
    step1: {
      title: 'Add an image',
      description: 'Use your own artwork or let AI draw it.',
    },
    step2: {
      title: 'Style it',
      description: 'Set the shape, shadow and background.',
    },
    step3: {
      title: 'Export every size',
      description: 'Get all icon files for your platforms at once.',
    },
  },
};

export const siteMode = {
  maintain: {
    title: 'Back soon',
    description: 'We are working on Glimbra. Please try again in a few minutes.',
    refresh: 'Refresh',
  },
};

export const outdatedBrowser = {
  message: 'Please update your browser for proper functionality',
};
