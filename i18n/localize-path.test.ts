import { expect, test } from 'vitest';
import type { LanguageCode } from './languages';
import { localizePath } from './localize-path';

test.each<[path: string, language: LanguageCode, localized: string]>([
  ['', 'zh', '/zh'],
  ['/ko/', 'en', '/'],
  ['privacy-policy/?from=mail', 'ja', '/ja/privacy-policy'],
  ['/zh/blog/ios-app-icons-xcode', 'ko', '/blog'],
  ['/zh/blog/ios-app-icons-xcode', 'zh', '/zh/blog/ios-app-icons-xcode'],
  ['/blog/how-to-use-ai-generate-app-icon', 'zh', '/zh/blog'],
  ['/blog/no-such-article', 'en', '/blog'],
  ['/tools/png-to-ico', 'ko', '/tools'],
  ['/zh/tools/png-to-ico#faq', 'zh', '/zh/tools/png-to-ico'],
  ['/tools/no-such-tool', 'zh', '/zh/tools'],
  ['/pricing-x', 'zh', '/zh'],
  ['/zhejiang', 'ko', '/ko'],
  ['/toolsmith', 'zh', '/zh'],
  ['/#faq', 'ja', '/ja#faq'],
  ['/ja#faq', 'en', '/#faq'],
  ['/#team', 'ja', '/ja'],
])('the path "%s" in the language "%s" is "%s"', (path, language, localized) => {
  expect(localizePath(path, language)).toBe(localized);
});
