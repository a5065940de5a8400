import type { UiDictionary } from '../ui-dictionary';

export const landing: UiDictionary['landing'] = {
  nav: {
    downloads: '다운로드',
    pricing: '가격',
    faq: 'FAQ',
    languageLabel: '언어',
    openMenu: '메뉴 열기',
    closeMenu: '메뉴 닫기',
  },
  actions: {
    getStarted: '시작하기',
    useDesktop: '앱 받기',
  },
  hero: {
    title: 'Glimbra',
    subtitleLine1: '이미지 하나로',
    subtitleSeparator: ',',
    subtitleLine2: '모든 앱 아이콘을',
  },
  editorShowcase: {
    titleLine1: '한 번 꾸미고,',
    titleHighlight: '어디에나 출시하세요',
    descriptionLines: [
      '모양, 그림자, 배경을 바꾸면 아이콘이 바로 달라집니다.',
      '플랫폼만 고르면 프로젝트에 맞는 파일 이름과 폴더로 모든 크기가 나옵니다.',
      '편집기는 무료입니다. 워터마크도, 내보내기 제한도 없습니다.',
    ],
    platforms: {
      web: '웹 및 PWA',
      mobile: '모바일',
      desktop: '데스크톱',
      frameworks: '프레임워크',
    },
  },
  aiFeatures: {
    headingPrefix: '그림이 없다면',
    headingHighlight: '말로 설명하세요',
    description: '어떤 앱인지 알려 주고 스타일을 고르세요. 바로 편집할 수 있는 아이콘을 Glimbra가 그립니다.',
    cards: {
      mix: {
        title: '용도와 스타일 조합',
        description: '아이콘의 용도에 플랫부터 클레이까지 다양한 스타일을 더하세요.',
      },
      models: {
        title: '골라 쓰는 모델',
        description: '앞선 이미지 모델 중에서 고르세요. 만들기 전에 이미지당 비용을 확인할 수 있습니다.',
      },
      iteration: {
        title: '원하는 곳만 수정',
        description: '바꿀 부분만 AI에게 말하세요. 모든 버전이 라이브러리에 남습니다.',
      },
    },
    examplesTitle: 'Glimbra로 만든 아이콘',
    galleryAlt: [
      '구름 뒤에 해가 있는 날씨 앱 아이콘',
      '윤기 나는 레코드판 모양의 음악 앱 아이콘',
      '클레이로 만든 카메라 앱 아이콘',
      '접힌 종이 모양의 메모 앱 아이콘',
      '로우 폴리 자동차가 있는 레이싱 게임 아이콘',
      '픽셀 아트 블록이 있는 퍼즐 게임 아이콘',
      '올라가는 선이 있는 금융 앱 아이콘',
      '종이 공예 산이 있는 여행 앱 아이콘',
      '수채화 그릇이 있는 음식 앱 아이콘',
      '유리 말풍선 모양의 채팅 앱 아이콘',
    ],
  },
  pricingPreview: {
    headingPrefix: '편집기는 무료,',
    headingHighlight: 'AI만 유료입니다',
    creditsTitle: '일회성 크레딧',
    creditsDescription: '한 번 사서 원할 때 쓰세요. 크레딧은 소멸되지 않습니다.',
    bonusLabel: '보너스',
    creditsLabel: '크레딧',
    vatLabel: '부가세 별도',
  },
  faq: {
    title: '자주 묻는 질문',
    questions: [
      {
        question: 'Glimbra는 유료인가요?',
        answer:
          '아이콘 편집과 내보내기는 무료입니다. AI로 이미지를 만들고 편집할 때는 크레딧을 사용합니다. 크레딧은 한 번 구매하면 소멸되지 않습니다.',
      },
      {
        question: '아이콘을 상업적으로 써도 되나요?',
        answer: '네. 직접 만든 아이콘의 소유권은 사용자에게 있으며 상업적 이용도 무료입니다.',
      },
      {
        question: '이미지는 어디에 저장되나요?',
        answer:
          '사용 중인 기기에 저장됩니다. 로그인하면 계정에도 동기화됩니다. 업로드한 이미지는 동기화를 끌 수 있고, AI로 만든 이미지는 항상 계정에 보관됩니다.',
      },
    ],
  },
  miniEditor: {
    shape: '모양',
    radius: '반경',
    iconScale: '크기',
    backgroundGradient: '배경',
    start: '시작',
    end: '끝',
  },
  mobilePrompt: {
    title: '컴퓨터에서 계속하세요',
    description: '아이콘 편집기에는 더 큰 화면이 필요합니다. 링크를 복사해 컴퓨터에서 열어 보세요.',
    copyLink: '링크 복사',
    continueBrowsing: '계속 둘러보기',
  },
  downloadPage: {
    metadata: {
      title: 'Glimbra App',
      description:
        'Windows, macOS, Linux용 Glimbra를 다운로드하세요. 이미지 하나로 앱에 필요한 모든 아이콘 파일을 프로젝트 폴더에 바로 만듭니다.',
      openGraphDescription: '이미지 하나로 모든 앱 아이콘을. Windows, macOS, Linux용 무료 아이콘 편집기입니다.',
      twitterDescription: '이미지 하나로 모든 앱 아이콘을. Windows, macOS, Linux용 무료 아이콘 편집기입니다.',
      imageAlt: '앱 아이콘과 플랫폼별 크기가 보이는 Glimbra 편집기',
    },
    schemaDescription:
      '이미지를 앱 아이콘으로 꾸미고 각 플랫폼에 필요한 모든 크기와 파일을 내보내는 데스크톱 애플리케이션입니다.',
    hero: {
      title: 'Glimbra App',
      status: 'Windows, macOS, Linux용',
      downloadButton: '다운로드',
      comingSoonButton: '출시 예정',
      description: '아이콘 편집기의 모든 기능을 컴퓨터에서 사용하세요. 아이콘이 프로젝트에 바로 저장됩니다.',
    },
    features: {
      headingPrefix: '데스크톱에',
      headingHighlight: '꼭 맞게',
      description: '내 파일과 도구로 작업하세요. 편집과 내보내기는 인터넷 연결 없이도 됩니다.',
      items: {
        mcp: {
          title: 'AI 에이전트와 함께',
          description: '코딩 에이전트가 내장 MCP 서버를 통해 아이콘을 꾸미고 내보냅니다.',
        },
        ai: {
          title: '내 컴퓨터에서 실행되는 AI',
          description: '크레딧도 이미지 업로드도 없이 컴퓨터에서 배경을 제거하세요.',
        },
        storage: {
          title: '파일은 내 컴퓨터에',
          description: '이미지, 프로젝트, 내보내기 기록이 컴퓨터에 저장됩니다. 무엇을 동기화할지는 직접 정하세요.',
        },
      },
    },
  },
  footer: {
    downloads: '다운로드',
    pricing: '가격',
    privacyPolicy: '개인정보 처리방침',
    termsOfService: '서비스 약관',
    faq: 'FAQ',
    support: '고객지원',
    copyright: '© Glimbra. 모든 권리 보유.',
  },
};

export const mobile: UiDictionary['mobile'] = {
  title: 'Glimbra에는 더 큰 화면이 필요합니다',
  description: '아이콘 편집기는 컴퓨터에 맞게 만들어졌습니다. 컴퓨터에서 Glimbra를 열고 아이콘을 만드세요.',
  bannerDescription: '편집기의 모든 기능을 쓰려면 컴퓨터에서 Glimbra를 여세요.',
  features: {
    step1: {
      title: '이미지 추가',
      description: '직접 만든 그림을 쓰거나 AI에게 맡기세요.',
    },
    step2: {
      title: '꾸미기',
      description: '모양, 그림자, 배경을 정하세요.',
    },
    step3: {
      title: '모든 크기 내보내기',
      description: '플랫폼별 아이콘 파일을 한 번에 받으세요.',
    },
  },
};

export const siteMode: UiDictionary['siteMode'] = {
  maintain: {
    title: '곧 돌아오겠습니다',
    description: 'Glimbra를 점검하고 있습니다. 몇 분 후에 다시 시도하세요.',
    refresh: '새로고침',
  },
};

export const outdatedBrowser: UiDictionary['outdatedBrowser'] = {
  message: '모든 기능이 제대로 작동하도록 브라우저를 업데이트하세요',
};
