import { expect, test } from 'vitest';
import { languageFlags } from './system-language';

test.each([
  ['linux', { LANG: 'ja_JP.UTF-8' }, ['--accept-lang=ja-JP']],
  ['linux', { LANG: 'de_DE@euro', LC_MESSAGES: 'ko_KR.UTF-8' }, ['--accept-lang=ko-KR']],
  ['linux', { LANG: 'en_US.UTF-8', LANGUAGE: 'zh_TW:en_US' }, ['--accept-lang=zh-TW,en-US']],
  ['linux', { LANG: 'zh_CN.UTF-8', LC_ALL: 'C.UTF-8', LANGUAGE: 'zh' }, []],
  ['linux', { LANG: 'x,--no-sandbox' }, []],
  ['linux', {}, []],
  ['darwin', { LANG: 'en_US.UTF-8' }, []],
] as const)('on %s with %o, the browser gets the flags %j', (platform, env, flags) => {
  expect(languageFlags({ platform, env })).toEqual(flags);
});
