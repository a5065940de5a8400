/** Wraps the content of every page. Provides its language, tooltips and toasts, and loads stored images. */
import { type ReactNode, useEffect } from 'react';
import { enableCrashGuard } from '@/client/images/crash-guard';
import { loadDesktopImageBlob } from '@/client/images/desktop-images';
import { DesktopRequiredUpdate } from '@/components/frame';
import { FullStorageNotice, RefusedImagesNotice } from '@/components/materials';
import { TitleTooltips, TooltipProvider } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { en } from '@/i18n/dictionaries/en';
import { LanguageProvider } from '@/i18n/LanguageProvider';
import type { LanguagePreference } from '@/i18n/language-storage';
import { setStoredImageLoader } from '@/lib/generator/load-image';
import { getUserPreference, setUserPreference, USER_PREFERENCE_NAMES } from '@/lib/preferences/user-preferences';
import { useIsSignedIn } from '@/stores/session';
import { DesktopSentry } from './DesktopSentry';
import { ignoreStrayClicks } from './ignore-stray-clicks';
import { keepUndoInField } from './keep-undo-in-field';
import { MissingCodeNotice } from './MissingCodeNotice';
import { markSlowGraphics } from './slow-graphics';
import { Toaster } from './Toaster';

const languagePreference: LanguagePreference = {
  read: (isSignedIn) => getUserPreference(USER_PREFERENCE_NAMES.LANGUAGE, '', isSignedIn),
  save: (language, isSignedIn) => setUserPreference(USER_PREFERENCE_NAMES.LANGUAGE, language, isSignedIn),
};

setStoredImageLoader(loadDesktopImageBlob);
if (!isDesktopRuntime()) enableCrashGuard();

export function RootLayout({ children }: { readonly children: ReactNode }) {
  useEffect(markSlowGraphics, []);
  useEffect(keepUndoInField, []);
  useEffect(ignoreStrayClicks, []);
  return (
    <LanguageProvider
      preference={languagePreference}
      isSignedIn={useIsSignedIn()}
      initialLanguage="en"
      initialTranslations={en}
    >
      <DesktopSentry />
      <TooltipProvider>
        {children}
        <TitleTooltips />
      </TooltipProvider>
      <DesktopRequiredUpdate />
      <RefusedImagesNotice />
      <FullStorageNotice />
      <MissingCodeNotice />
      <Toaster />
    </LanguageProvider>
  );
}
