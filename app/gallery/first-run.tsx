import { useEffect, useState } from 'react';
import { resetTutorialState } from '@/client/onboarding/tutorial-completion';
import { DesktopLoginPanel } from '@/components/account';
import { TutorialOverlay } from '@/components/editor/onboarding/TutorialOverlay';
import { TutorialProvider, useTutorial } from '@/components/editor/onboarding/TutorialProvider';
import { WelcomeDialog } from '@/components/editor/onboarding/WelcomeDialog';
import { DesktopLoadingScreen } from '@/components/frame';
import { showPage } from './show-page';

// For developers: what new users see, at /gallery/first-run.html?show=tutorial. `language=ja` shows another language.
const AREAS = [
  ['materials-panel', 'right-0 top-12 h-32 w-80'],
  ['preview-panel', 'left-0 top-12 right-170 bottom-105'],
  ['style-editor', 'top-12 right-80 bottom-0 w-90'],
  ['platform-selector', 'top-44 right-0 bottom-54 w-80'],
  ['export-options', 'right-0 bottom-16 h-38 w-80'],
  ['export-button', 'right-4 bottom-4 h-11 w-72'],
  ['ai-generator', 'right-170 bottom-0 left-0 h-105'],
] as const;

function Tutorial() {
  const { startTutorial } = useTutorial();
  useEffect(startTutorial, [startTutorial]);
  return (
    <>
      {AREAS.map(([name, place]) => (
        <div
          key={name}
          data-tutorial-id={`tutorial-${name}`}
          className={`absolute border border-line bg-panel ${place}`}
        >
          <p className="p-4 text-fg-muted">{name}</p>
        </div>
      ))}
      <TutorialOverlay />
    </>
  );
}

function Welcome() {
  const [isOpen, setIsOpen] = useState(true);
  return <WelcomeDialog open={isOpen} onOpenChange={setIsOpen} onLogin={() => {}} />;
}

const SCREENS: Readonly<Record<string, () => React.ReactNode>> = {
  loading: DesktopLoadingScreen,
  login: () => <DesktopLoginPanel desktopPlatform="win32" onStatusChange={() => {}} />,
  welcome: Welcome,
  tutorial: () => (
    <TutorialProvider>
      <Tutorial />
    </TutorialProvider>
  ),
};

const searchParams = new URLSearchParams(location.search);
const Screen = SCREENS[searchParams.get('show') ?? 'welcome'] ?? Welcome;
resetTutorialState();
await showPage(Screen);
