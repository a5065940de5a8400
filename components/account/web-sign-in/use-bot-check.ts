import { useMemo, useRef, useState } from 'react';
import { BOT_CHECK_SITE_KEY } from '@/config/bot-check';

const MAX_FAILURES = 3;

/** Provides the tokens of the bot check, if the service requires one. Each is valid for a single request. */
export function useBotCheck(showError: (message: string) => void) {
  const [token, setToken] = useState<string | null>(null);
  const [widgetKey, setWidgetKey] = useState(0);
  const failures = useRef(0);
  const isOn = BOT_CHECK_SITE_KEY !== '';

  const actions = useMemo(() => {
    const renew = () => {
      setToken(null);
      setWidgetKey((key) => key + 1);
    };
    return {
      renew,
      onSuccess: (passed: string) => {
        failures.current = 0;
        setToken(passed);
      },
      onExpire: () => setToken(null),
      onError: () => {
        failures.current++;
        if (failures.current < MAX_FAILURES) {
          renew();
          showError('Security verification failed. Please try again.');
        } else {
          setToken(null);
          showError('Security verification is unavailable. Please reopen this dialog or try again later.');
        }
      },
    };
  }, [showError]);

  return {
    ...actions,
    isOn,
    isPassed: !isOn || token !== null,
    widgetKey,
    /** The options for the next request, with the token. */
    options: token === null ? undefined : { headers: { 'x-captcha-response': token } },
  };
}

export type BotCheck = ReturnType<typeof useBotCheck>;
