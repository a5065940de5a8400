import { useEffect } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useMaterialTexts } from '@/i18n';
import { getReadingTime } from '@/lib/utils/reading-time';
import { reportRefusedImages, useRefusedImagesStore } from '@/stores/refused-images';
import { toast } from '@/stores/toast';

const SHOWN_FILES = 5;
const DURATION_MS = 10_000;

/** Tells the user which files couldn't be imported as images, and why. */
export function RefusedImagesNotice(): null {
  const { notImported, refusals } = useMaterialTexts();
  const refused = useRefusedImagesStore((state) => state.refused);

  useEffect(() => getDesktopBridge()?.materials.onRefused(reportRefusedImages), []);

  useEffect(() => {
    if (refused.length === 0) return;
    useRefusedImagesStore.setState({ refused: [] });
    const lines = refused.slice(0, SHOWN_FILES).map(({ fileName, reason }) => `${fileName}: ${refusals[reason]}`);
    const more = refused.length - lines.length;
    const text = [...lines, ...(more > 0 ? [`+ ${more}`] : [])].join('\n');
    toast({
      title: notImported,
      description: <span className="whitespace-pre-line">{text}</span>,
      variant: 'destructive',
      duration: getReadingTime(text, DURATION_MS),
    });
  }, [refused, notImported, refusals]);
  return null;
}
