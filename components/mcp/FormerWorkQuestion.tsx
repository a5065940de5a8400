import { ConfirmDialog } from '@/components/ui';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { type LanguageCode, useLanguage } from '@/i18n';
import { applyEditorSnapshot } from './editor-snapshot';

interface Texts {
  readonly title: string;
  readonly description: string;
  readonly open: string;
  readonly keep: string;
}

const TEXTS: Readonly<Record<LanguageCode, Texts>> = {
  en: {
    title: 'Continue with your earlier icon?',
    description:
      'You were working on another icon when you were last signed in here. The editor holds only one of them: the image of the other stays in your library, its style is lost.',
    open: 'Open Earlier Icon',
    keep: 'Keep This One',
  },
  zh: {
    title: '继续制作之前的图标？',
    description: '你上次在此登录时正在制作另一个图标。编辑器只能保留其中一个：另一个的图片仍在素材库中，但样式会丢失。',
    open: '打开之前的图标',
    keep: '保留当前图标',
  },
  ja: {
    title: '以前のアイコンの作業を続けますか？',
    description:
      '前回ここでログインしていたときは、別のアイコンを編集していました。エディタに残せるのはどちらか1つです。もう一方の画像はライブラリに残りますが、スタイルは失われます。',
    open: '以前のアイコンを開く',
    keep: '今のアイコンを残す',
  },
  ko: {
    title: '이전 아이콘 작업을 계속할까요?',
    description:
      '지난번 여기에 로그인했을 때 다른 아이콘을 작업하고 있었습니다. 편집기에는 하나만 남길 수 있습니다. 다른 아이콘의 이미지는 라이브러리에 남지만 스타일은 사라집니다.',
    open: '이전 아이콘 열기',
    keep: '현재 아이콘 유지',
  },
};

export interface FormerWorkQuestionProps {
  readonly work: DesktopEditorSnapshot | null;
  readonly onClose: () => void;
}

/** What a guest has begun comes along into the account, where other work may have waited for its user. */
export function FormerWorkQuestion({ work, onClose }: FormerWorkQuestionProps) {
  const { title, description, open, keep } = TEXTS[useLanguage().language];
  const openWork = () => {
    if (work) applyEditorSnapshot(work);
    onClose();
  };
  return (
    <ConfirmDialog
      open={work !== null}
      title={title}
      description={description}
      cancel={keep}
      confirm={open}
      variant="primary"
      isBusy={false}
      onConfirm={openWork}
      onClose={onClose}
    />
  );
}
