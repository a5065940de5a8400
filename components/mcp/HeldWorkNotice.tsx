import { useEffect, useState } from 'react';
import { ConfirmDialog } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { type LanguageCode, useLanguage } from '@/i18n';
import { describeError } from '@/lib/utils/describe-error';
import { toast } from '@/stores/toast';
import { applyEditorSnapshot } from './editor-snapshot';

interface Texts {
  readonly title: string;
  readonly description: string;
  readonly open: string;
  readonly later: string;
}

const TEXTS: Readonly<Record<LanguageCode, Texts>> = {
  en: {
    title: 'The editor has opened empty',
    description:
      'It closed unexpectedly several times with the icon you were working on. Your work is kept. If opening it fails again, choose another image.',
    open: 'Open My Work',
    later: 'Not Now',
  },
  zh: {
    title: '编辑器已以空白状态打开',
    description: '打开您正在制作的图标时，编辑器多次意外关闭。您的工作已保留。如果再次打开失败，请选择其他图片。',
    open: '打开我的工作',
    later: '暂不',
  },
  ja: {
    title: 'エディタを空の状態で開きました',
    description:
      '作業中のアイコンを開いたまま、エディタが何度か予期せず終了しました。作業内容は保存されています。もう一度開けない場合は、別の画像を選んでください。',
    open: '作業を開く',
    later: '後で',
  },
  ko: {
    title: '편집기를 빈 상태로 열었습니다',
    description:
      '작업 중이던 아이콘을 연 상태에서 편집기가 여러 번 예기치 않게 종료되었습니다. 작업은 보관되어 있습니다. 다시 열리지 않으면 다른 이미지를 선택하세요.',
    open: '내 작업 열기',
    later: '나중에',
  },
};

/** Work with which pages have crashed waits in the host until its user asks for it, however often that is put off. */
export function HeldWorkNotice() {
  const { language } = useLanguage();
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    let isStopped = false;
    getDesktopBridge()
      ?.editor.hasHeldSnapshot()
      .then(
        (hasWork) => hasWork && !isStopped && setIsOpen(true),
        (error) => console.warn('Failed to ask for work that was put aside:', error),
      );
    return () => {
      isStopped = true;
    };
  }, []);

  const openWork = async () => {
    setIsOpen(false);
    try {
      const snapshot = await getDesktopBridge()?.editor.takeHeldSnapshot();
      if (snapshot) applyEditorSnapshot(snapshot);
    } catch (error) {
      toast({ variant: 'destructive', title, description: describeError(error) });
    }
  };

  const { title, description, open, later } = TEXTS[language];
  return (
    <ConfirmDialog
      open={isOpen}
      title={title}
      description={description}
      cancel={later}
      confirm={open}
      variant="primary"
      isBusy={false}
      onConfirm={openWork}
      onClose={() => setIsOpen(false)}
    />
  );
}
