import type { UiDictionary } from '../ui-dictionary';

export const onboarding: UiDictionary['onboarding'] = {
  welcome: {
    intro: {
      title: 'Glimbra에 오신 것을 환영합니다',
      description: '개발자를 위한 전문 AI 아이콘 생성기',
      highlight: 'iOS, Android, 웹 등에 꼭 맞는 아이콘을 만드세요',
      features: {
        freeEditor: {
          title: '무료 아이콘 편집기',
          description: '아이콘 모양과 배경 스타일을 세밀하게 편집',
        },
        allPlatforms: {
          title: '멀티 플랫폼 내보내기',
          description: 'iOS, Android, 웹과 10개 이상의 개발 플랫폼',
        },
        aiGeneration: {
          title: 'AI 제작',
          description: 'SeedDream, NanoBanana 등 다양한 모델로 아이콘 제작',
        },
      },
    },
    step1: {
      title: '자유로운 스타일링',
      description: '강력한 스타일 편집기로 아이콘의 모든 것을 조절하세요',
      highlight: '모든 스타일 기능이 완전 무료',
      features: {
        advancedEditing: {
          title: '고급 편집',
          description: '빠른 스타일 조정, 클릭 한 번으로 배경 제거',
        },
        flexibleAdjustment: {
          title: '유연한 조정',
          description: '여러 겹의 배경, 긴 그림자 등도 손쉽게',
        },
        unlimitedExports: {
          title: '무제한 내보내기',
          description: '제한도 워터마크도 없이 평생 무료',
        },
      },
    },
    step2: {
      title: '클라우드 동기화',
      badge: '계정',
      description: '에셋을 클라우드에 안전하게 보관하고 모든 기기에서 사용하세요',
      highlight: '에셋, 설정, 내보내기 기록까지 매끄럽게 동기화',
      features: {
        secureVault: {
          title: '에셋 동기화',
          description: '언제 어디서나 모든 에셋을 사용',
        },
        historyRecall: {
          title: '설정 동기화',
          description: '새 기기에서도 바로 작업 시작',
        },
        seamlessSync: {
          title: '내보내기 기록 동기화',
          description: '지난 작업을 순식간에 복원',
        },
      },
    },
    step3: {
      title: 'AI 아이콘 제작',
      badge: '크레딧',
      description: '지금 가장 인기 있는 AI 모델로 만드세요',
      highlight: '소유권은 모두 내게, 상업적 이용도 무료',
      features: {
        textToVision: {
          title: '용도와 스타일 조합',
          description: '자유롭게 조합해 나만의 아이콘 제작',
        },
        instantIteration: {
          title: '최신 AI 모델*',
          description: 'GPT Image 2.6 Flare 및 Sunburst, SeedDream 5.0, Nano Banana 2.1, FLUX 3 지원',
        },
        premiumQuality: {
          title: 'AI 다시 그리기',
          description: 'AI로 디자인을 빠르게 다듬기',
        },
      },
    },
    aiModelFootnote: '* AI 모델 서비스는 외부 업체가 제공합니다',
    actions: {
      exploreFeatures: '기능 살펴보기',
      continue: '계속',
      createIcon: '지금 아이콘 만들기',
      createIconWithInvitation: '초대 코드가 있습니다',
      exploreAsGuest: '게스트로 둘러보기',
      exploreAsGuestNoInvitation: '초대 코드 없이 게스트로 둘러보기',
    },
  },
};

export const tutorial: UiDictionary['tutorial'] = {
  stepOf: '{total}단계 중 {current}단계',
  skip: '튜토리얼 건너뛰기',
  finish: '완료',
  startTutorial: '튜토리얼 시작',
  restartTutorial: '튜토리얼 다시 보기',
  restartTutorialDescription: '아이콘 생성기 사용법을 차근차근 알아보세요.',
  steps: {
    materials: {
      title: '이미지 업로드',
      description:
        '이미지를 업로드하거나 최근 에셋에서 선택해 시작하세요. 끌어다 놓거나 클립보드에서 붙여넣을 수도 있습니다.',
    },
    preview: {
      title: '아이콘 미리보기',
      description:
        '아이콘을 실시간으로 볼 수 있습니다. 실시간 모드와 렌더링 모드를 바꾸고, 확대/축소하고, 배경도 바꿔 보세요.',
    },
    styleEditor: {
      title: '스타일 꾸미기',
      description: '아이콘 크기, 모양, 회전, 그림자, 배경 레이어를 조정하세요. 바꾸는 즉시 미리보기에 반영됩니다.',
    },
    platforms: {
      title: '대상 플랫폼 선택',
      description:
        '아이콘이 필요한 플랫폼을 선택하세요. 하나 이상 선택하면 내보내기 옵션이 열립니다. 플랫폼마다 필요한 크기가 다릅니다.',
    },
    exportOptions: {
      title: '내보내기 설정',
      description: '아이콘을 생성하기 전에 배율(1x~4x), 형식(PNG/WebP), 최적화 옵션을 정하세요.',
    },
    exportButton: {
      title: '아이콘 생성',
      description: '여기를 클릭하면 선택한 크기와 형식의 모든 아이콘을 ZIP 파일로 생성해 다운로드합니다.',
    },
    aiGenerator: {
      title: 'AI 아이콘 생성',
      description: '글로 설명하면 AI가 독특한 아이콘을 생성합니다. 여러 AI 모델과 스타일 중에서 고르세요.',
    },
  },
};
