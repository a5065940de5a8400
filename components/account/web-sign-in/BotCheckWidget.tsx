import { BOT_CHECK_SITE_KEY } from '@/config/bot-check';
import { Turnstile } from './Turnstile';
import type { BotCheck } from './use-bot-check';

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
