import type { UiDictionary } from '../ui-dictionary';

export const common: UiDictionary['common'] = {
  save: '저장',
  cancel: '취소',
  delete: '삭제',
  edit: '편집',
  change: '변경',
  loading: '불러오는 중…',
  error: '오류',
  success: '완료',
  confirm: '확인',
  back: '뒤로',
  close: '닫기',
  apply: '적용',
  reset: '초기화',
  download: '다운로드',
  upload: '업로드',
  preview: '미리보기',
  next: '다음',
  previous: '이전',
  done: '완료',
  copied: '복사됨',
  support: '고객지원',
  portalOpenFailed: '결제 관리 페이지를 열 수 없습니다',
  portalOpenFailedHint: '연결 상태를 확인하고 다시 시도하세요.',
  checkoutOpenFailed: '결제 페이지를 열 수 없습니다',
  checkoutOpenFailedHint: '연결 상태를 확인하고 다시 시도하세요.',
};

export const siteNotices: UiDictionary['siteNotices'] = {
  appUpdate: {
    title: '새 버전이 나왔습니다',
    description: '새로고침하면 최신 Glimbra를 사용할 수 있습니다.',
    action: '새로고침',
    actionPending: '새로고침 중…',
    actionAlt: '페이지를 새로고침하여 Glimbra 업데이트',
  },
  tosUpdate: {
    badge: '정책 변경',
    title: '약관이 변경되었습니다',
    description: 'AI 콘텐츠 검토, 결제, 데스크톱 업데이트, 개인정보 관련 내용입니다.',
    review: '약관 보기',
    dismiss: '닫기',
    updatedOn: '{date} 변경',
  },
};

export const errors: UiDictionary['errors'] = {
  generic: '문제가 발생했습니다',
  network: 'Glimbra에 연결할 수 없습니다. 네트워크를 확인하고 다시 시도하세요.',
  unauthorized: '계속하려면 로그인하세요.',
  notFound: '찾을 수 없습니다',
  serverError: 'Glimbra 서비스에 문제가 있습니다. 잠시 후 다시 시도하세요.',
  tryAgain: '다시 시도',
  concurrentJobLimit: '동시 작업 한도에 도달했습니다',
  concurrentJobLimitMessage: 'AI 생성은 동시에 {max}개까지 가능합니다. 진행 중인 작업이 끝날 때까지 기다려 주세요.',
};
