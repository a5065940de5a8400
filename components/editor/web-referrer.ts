// The page of the web site from which the user came to the editor, given by the URL's `ref` parameter.
import { URL_PARAM_KEYS } from '@/client/account/url-params';
import { WEB_TOOL_SLUGS } from '@/i18n/localize-path';

const TOOL_PAGES: readonly string[] = WEB_TOOL_SLUGS.map((slug) => `seo-${slug}`);
const PAGES: readonly string[] = ['landing', 'pricing', ...TOOL_PAGES];

const readReferrer = () => new URLSearchParams(location.search).get(URL_PARAM_KEYS.REF) ?? '';

export const comesFromWebSite = (): boolean => PAGES.includes(readReferrer());
export const comesFromToolPage = (): boolean => TOOL_PAGES.includes(readReferrer());
