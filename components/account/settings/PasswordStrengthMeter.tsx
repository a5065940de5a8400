import {
  getPasswordStrengthColor,
  getPasswordStrengthPercent,
  type validatePassword,
} from '@/client/account/credential-rules';
import { Progress } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';

const WORD_COLORS = { weak: 'text-destructive', medium: 'text-warning', strong: 'text-success' } as const;

/** Shows the strength of a new password, and which rules it doesn't meet yet. */
export function PasswordStrengthMeter({ errors, strength }: ReturnType<typeof validatePassword>) {
  const texts = useLanguage().t.auth.validation;
  const word = texts.strength[strength];
  return (
    <div role="status" className="text-fg-muted text-ui">
      <div className="flex items-center gap-3">
        <Progress
          value={getPasswordStrengthPercent(strength)}
          label={word}
          color={getPasswordStrengthColor(strength)}
        />
        <span className={cn('shrink-0', WORD_COLORS[strength])}>{word}</span>
      </div>
      <ul className="mt-1">
        {errors.map((error) => (
          <li key={error}>{texts[error]}</li>
        ))}
      </ul>
    </div>
  );
}
