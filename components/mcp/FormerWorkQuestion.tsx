import { ConfirmDialog } from '@/components/ui';
import { type LanguageCode, useLanguage } from '@/i18n';
import { describeError } from '@/lib/utils/describe-error';
import { toast } from '@/stores/toast';
import { openHeldWork } from './follow-editor';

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
      'You were working on another icon when you were last signed in here. The editor holds one at a time: the other is kept for you, and offered at a later start.',
    open: 'Open Earlier Icon',
    keep: 'Keep This One',
  },
  zh: {
    title: '继续制作之前的图标？',
    description:
      '你上次在此登录时正在制作另一个图标。编辑器一次只能打开一个图标，另一个会为你保留，以后启动时可以继续。',
    open: '打开之前的图标',
    keep: '保留当前图标',
  },
  ja: {
    title: '以前のアイコンの作業を続けますか？',
    description:
      '前回ここでログインしていたときは、別のアイコンを編集していました。エディタで一度に開けるのは1つだけです。もう一方は残しておき、次回以降の起動時に続きから作業できます。',
    open: '以前のアイコンを開く',
    keep: '今のアイコンを残す',
  },
  ko: {
    title: '이전 아이콘 작업을 계속할까요?',
    description:
      '지난번 여기에 로그인했을 때 다른 아이콘을 작업하고 있었습니다. 편집기에서는 한 번에 하나만 열 수 있습니다. 다른 하나는 보관되며, 나중에 앱을 시작할 때 이어서 작업할 수 있습니다.',
    open: '이전 아이콘 열기',
    keep: '현재 아이콘 유지',
  },
};

export interface FormerWorkQuestionProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

/** What a guest has begun comes along into the account, where other work may have waited for its user. */
export function FormerWorkQuestion({ open, onClose }: FormerWorkQuestionProps) {
  const texts = TEXTS[useLanguage().language];
  const openWork = () => {
    onClose();
    openHeldWork().catch((error) =>
      toast({ variant: 'destructive', title: texts.title, description: describeError(error) }),
    );
  };
  return (
    <ConfirmDialog
      open={open}
      title={texts.title}
      description={texts.description}
      cancel={texts.keep}
      confirm={texts.open}
      variant="primary"
      isBusy={false}
      onConfirm={openWork}
      onClose={onClose}
    />
  );
}
