import { TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { type LanguageCode, useLanguage } from '@/i18n';

const TEXTS: Readonly<Record<LanguageCode, { readonly title: string; readonly description: string }>> = {
  en: {
    title: 'Your library has been repaired',
    description:
      'Its database was damaged or incomplete. Everything that could be recovered has been restored, but your latest images, projects or exports may be missing. Any damaged file was kept in the application’s data folder.',
  },
  zh: {
    title: '素材库已修复',
    description:
      '数据库曾经损坏或不完整。能找到的内容已全部恢复，但最近的图片、项目或导出记录可能缺失。如有损坏的文件，会保留在应用的数据文件夹中。',
  },
  ja: {
    title: 'ライブラリを修復しました',
    description:
      'データベースが破損していたか、内容の一部が欠けていました。見つかった内容はすべて復元しましたが、最近の画像、プロジェクト、書き出し履歴が失われている可能性があります。破損したファイルがあれば、アプリのデータフォルダに残してあります。',
  },
  ko: {
    title: '라이브러리를 복구했습니다',
    description:
      '데이터베이스가 손상되었거나 일부 내용이 빠져 있었습니다. 찾을 수 있는 내용은 모두 복원했지만 최근 이미지, 프로젝트 또는 내보내기 기록이 누락되었을 수 있습니다. 손상된 파일이 있으면 앱의 데이터 폴더에 보관됩니다.',
  },
};

/** Tells the user once that the host has repaired a damaged database. */
export function DesktopRepairNotice() {
  const { language, t } = useLanguage();
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    // The host reports a repair only once, so the response counts even if this effect has run again in the meantime.
    getDesktopBridge()
      ?.app.consumeRepairNotice()
      .then(
        (isNew) => isNew && setIsOpen(true),
        (error) => console.warn('Failed to check for database repairs:', error),
      );
  }, []);

  const { title, description } = TEXTS[language];
  return (
    <AlertDialog open={isOpen} onOpenChange={setIsOpen}>
      <AlertDialogContent overlayClassName="z-(--z-dialog)" className="z-(--z-over-dialog)">
        <AlertDialogHeader>
          <AlertDialogTitle className="flex items-center gap-2">
            <TriangleAlert className="size-4.5 text-warning" />
            {title}
          </AlertDialogTitle>
          <AlertDialogDescription>{description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogAction>{t.common.close}</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
