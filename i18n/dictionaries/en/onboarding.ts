export const onboarding = {
  welcome: {
    intro: {
      title: 'Welcome to Glimbra',
      description: 'A professional AI icon generator for developers',
      highlight: 'Create perfect icons for iOS, Android, Web, and more',
      features: {
        freeEditor: {
          title: 'Free Icon Editor',
          description: 'Advanced editing tools for icon shapes and background styles',
        },
        allPlatforms: {
          title: 'Multi-Platform Export',
          description: 'iOS, Android, Web & 10+ development platforms',
        },
        aiGeneration: {
          title: 'AI Creation',
          description: 'Create icons with SeedDream, NanoBanana & more models',
        },
      },
    },
    step1: {
      title: 'Flexible Styling',
      description: 'Full control over your icon appearance with our advanced style editor',
      highlight: 'All styling features are completely free',
      features: {
        advancedEditing: {
          title: 'Advanced Editing',
          description: 'Quick style adjustments, one-click background removal',
        },
        flexibleAdjustment: {
          title: 'Flexible Adjustment',
          description: 'Handle layered backgrounds, long shadows & more',
        },
        unlimitedExports: {
          title: 'Unlimited Exports',
          description: 'No limits, no watermarks, forever free',
        },
      },
    },
    step2: {
      title: 'Data Cloud Sync',
      badge: 'Account',
      description: 'Securely store your materials in the cloud and access them from any device',
      highlight: 'Sync materials, settings, and export history seamlessly',
      features: {
        secureVault: {
          title: 'Materials Sync',
          description: 'Access all your materials anytime, anywhere',
        },
        historyRecall: {
          title: 'Settings Sync',
          description: 'Start working immediately on new devices',
        },
        seamlessSync: {
          title: 'Export History Sync',
          description: 'Restore your creations in a snap',
        },
      },
    },
    step3: {
      title: 'AI Icon Creation',
      badge: 'Credits',
      description: "Create with today's most popular AI models",
      highlight: 'Full ownership & free commercial use',
      features: {
        textToVision: {
          title: 'Mix Usage & Styles',
          description: 'Flexible combinations to create unique icons',
        },
        instantIteration: {
          title: 'Cutting-Edge AI Models*',
          description: 'Powered by GPT Image 2.6 Flare & Sunburst, SeedDream 5.0, Nano Banana 2.1 & FLUX 3',
        },
        premiumQuality: {
          title: 'AI Repaint',
          description: 'Rapidly iterate your designs with AI',
        },
      },
    },
    aiModelFootnote: '* AI model services are provided by third-party providers',
    actions: {
      exploreFeatures: 'Explore Features',
      continue: 'Continue',
      createIcon: 'Create your icon now',
      createIconWithInvitation: 'I have an invitation code',
      exploreAsGuest: 'Explore as Guest',
      exploreAsGuestNoInvitation: 'No invitation code, explore as guest',
    },
  },
};

export const tutorial = {
  stepOf: 'Step {current} of {total}',
  skip: 'Skip tutorial',
  finish: 'Finish',
  startTutorial: 'Start Tutorial',
  restartTutorial: 'Restart Tutorial',
  restartTutorialDescription: 'Learn how to use the icon generator step by step.',
  steps: {
    materials: {
      title: 'Upload Your Image',
      description:
        'Start by uploading an image or selecting from your recent materials. You can drag and drop or paste from clipboard.',
    },
    preview: {
      title: 'Preview Your Icon',
      description:
        'This is where you see your icon in real-time. Switch between interactive and render modes, zoom in/out, and change the background.',
    },
    styleEditor: {
      title: 'Customize Your Style',
      description:
        'Adjust icon scale, shape, rotation, shadows, and background layers. Every change updates the preview instantly.',
    },
    platforms: {
      title: 'Select Target Platforms',
      description:
        'Choose which platforms you need icons for. Select at least one platform to unlock export options. Each platform has its own size requirements.',
    },
    exportOptions: {
      title: 'Configure Export',
      description:
        'Set export scale (1x-4x), formats (PNG/WebP), and optimization options before generating your icon set.',
    },
    exportButton: {
      title: 'Generate Icons',
      description:
        'Click here to generate and download a ZIP file containing all your icons in the selected sizes and formats.',
    },
    aiGenerator: {
      title: 'AI Icon Generation',
      description: 'Use AI to generate unique icons from text descriptions. Choose from multiple AI models and styles.',
    },
  },
};
