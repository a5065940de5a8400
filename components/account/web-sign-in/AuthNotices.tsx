import { Notice } from '@/components/ui';
import { BOT_CHECK_SITE_KEY } from '@/config/bot-check';
import { Turnstile } from './Turnstile';
import type { BotCheck } from './use-bot-check';

/** What went wrong. Its room is kept free: the buttons stay where they are. */
export function AuthError({ error }: { readonly error: string | null }) {
  return <div className="min-h-13 py-2.5">{error !== null && <Notice>{error}</Notice>}</div>;
}

export function BotCheckWidget({ botCheck }: { readonly botCheck: BotCheck }) {
  if (!botCheck.isOn) return null;
  const { widgetKey, onSuccess, onError, onExpire } = botCheck;
  return (
    <Turnstile
      key={widgetKey}
      siteKey={BOT_CHECK_SITE_KEY}
      onSuccess={onSuccess}
      onError={onError}
      onExpire={onExpire}
      theme="auto"
      size="normal"
      retry="never"
      className="mb-3"
    />
  );
}
