// What an export says beside its success: where a project may not show the new icons.
import type { LanguageCode } from './languages';
import { useLanguage } from './use-language';

export interface ExportTexts {
  readonly nothingTaken: string;
  readonly noProject: string;
  readonly obstacles: string;
}

const EXPORT_TEXTS: Readonly<Record<LanguageCode, ExportTexts>> = {
  en: {
    nothingTaken: 'No file was written: the project in this folder has no place for these platforms.',
    noProject:
      'No project in this folder shows the icons for {platforms}. To replace a project’s icon, choose that project’s own folder.',
    obstacles: 'The project may still show another icon, because of {files}.',
  },
  zh: {
    nothingTaken: '未写入任何文件：此文件夹中的项目没有存放这些平台图标的位置。',
    noProject: '此文件夹中没有使用 {platforms} 图标的项目。要替换某个项目的图标，请选择该项目自己的文件夹。',
    obstacles: '由于 {files}，项目可能仍会显示其他图标。',
  },
  ko: {
    nothingTaken: '저장된 파일이 없습니다. 이 폴더의 프로젝트에는 선택한 플랫폼의 아이콘을 둘 위치가 없습니다.',
    noProject:
      '이 폴더에는 {platforms} 아이콘을 사용하는 프로젝트가 없습니다. 프로젝트의 아이콘을 바꾸려면 해당 프로젝트의 폴더를 선택하세요.',
    obstacles: '다음 파일 때문에 프로젝트에 다른 아이콘이 계속 표시될 수 있습니다: {files}',
  },
  ja: {
    nothingTaken:
      'ファイルは保存されませんでした。このフォルダのプロジェクトには、選択したプラットフォームのアイコンを置く場所がありません。',
    noProject:
      'このフォルダには、{platforms} のアイコンを使うプロジェクトがありません。プロジェクトのアイコンを置き換えるには、そのプロジェクトのフォルダを選択してください。',
    obstacles: '次のファイルがあるため、プロジェクトに別のアイコンが表示されたままになることがあります：{files}',
  },
};

export const useExportTexts = (): ExportTexts => EXPORT_TEXTS[useLanguage().language];
