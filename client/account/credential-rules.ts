/** The rules for e-mail addresses and passwords. Each broken rule is named by its key in `auth.validation`. */

export type EmailError = 'emailRequired' | 'emailInvalid' | 'emailTooLong';

export type PasswordError =
  'passwordTooShort' | 'passwordTooLong' | 'passwordNeedsUppercase' | 'passwordNeedsLowercase' | 'passwordNeedsNumber';

export type PasswordStrength = 'weak' | 'medium' | 'strong';

const EMAIL_FORM = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
const SPECIAL_CHARACTER = /[!-/:-@[-`{-~]/;

export function validateEmail(email: string): { readonly isValid: boolean; readonly error?: EmailError } {
  if (email.trim() === '') return { isValid: false, error: 'emailRequired' };
  if (!EMAIL_FORM.test(email)) return { isValid: false, error: 'emailInvalid' };
  if (email.length > 254) return { isValid: false, error: 'emailTooLong' };
  return { isValid: true };
}

export function validatePassword(password: string): {
  readonly isValid: boolean;
  readonly errors: readonly PasswordError[];
  readonly strength: PasswordStrength;
} {
  const broken: Record<PasswordError, boolean> = {
    passwordTooShort: password.length < 8,
    passwordTooLong: password.length > 128,
    passwordNeedsUppercase: !/[A-Z]/.test(password),
    passwordNeedsLowercase: !/[a-z]/.test(password),
    passwordNeedsNumber: !/[0-9]/.test(password),
  };
  const errors = RULES.filter((rule) => broken[rule]);
  return { isValid: errors.length === 0, errors, strength: getStrength(password, errors) };
}

const RULES: readonly PasswordError[] = [
  'passwordTooShort',
  'passwordTooLong',
  'passwordNeedsUppercase',
  'passwordNeedsLowercase',
  'passwordNeedsNumber',
];

function getStrength(password: string, errors: readonly PasswordError[]): PasswordStrength {
  if (errors.some((error) => error !== 'passwordTooLong')) return 'weak';
  return password.length >= 12 && SPECIAL_CHARACTER.test(password) ? 'strong' : 'medium';
}

const STRENGTH_BARS: Readonly<Record<string, { readonly percent: number; readonly color: string } | undefined>> = {
  weak: { percent: 33, color: 'bg-destructive' },
  medium: { percent: 66, color: 'bg-warning' },
  strong: { percent: 100, color: 'bg-success' },
};

export const getPasswordStrengthPercent = (strength: string) => STRENGTH_BARS[strength]?.percent ?? 0;

/** Returns the CSS class for the colour of the bar. */
export const getPasswordStrengthColor = (strength: string) => STRENGTH_BARS[strength]?.color ?? 'bg-track';
