import { useLanguage } from '@/i18n';
import { describeServiceFailure } from '@/lib/utils/describe-error';

/** Turns an error into a message for the user. `fallback` is used when the error has no message of its own. */
export function useFailureText(): (error: unknown, fallback: string) => string {
  const { network } = useLanguage().t.errors;
  return (error, fallback) => describeServiceFailure(error, { network, serverError: fallback });
}
