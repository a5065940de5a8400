import { useLanguage } from '@/i18n';
import { describeServiceFailure } from '@/lib/utils/describe-error';

/** What the user is told of a failure; `fallback` when it says nothing itself. */
export function useFailureText(): (error: unknown, fallback: string) => string {
  const { network } = useLanguage().t.errors;
  return (error, fallback) => describeServiceFailure(error, { network, serverError: fallback });
}
