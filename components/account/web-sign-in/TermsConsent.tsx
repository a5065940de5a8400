import { useId } from 'react';
import { Checkbox } from '@/components/ui';
import { useLanguage } from '@/i18n';

interface TermsConsentProps {
  readonly isAccepted: boolean;
  readonly onChange: (isAccepted: boolean) => void;
}

export function TermsConsent({ isAccepted, onChange }: TermsConsentProps) {
  const { termsConsent, termsOfService, privacyPolicy } = useLanguage().t.auth;
  const id = useId();
  const links: Readonly<Record<string, { readonly href: string; readonly label: string } | undefined>> = {
    '{tos}': { href: '/terms-of-service', label: termsOfService },
    '{privacy}': { href: '/privacy-policy', label: privacyPolicy },
  };
  return (
    <div className="mb-4 flex gap-2.5">
      <Checkbox id={id} checked={isAccepted} onCheckedChange={(checked) => onChange(checked === true)} />
      <label htmlFor={id} className="text-fg-muted text-ui">
        {termsConsent.split(/(\{\w+\})/).map((part) => {
          const link = links[part];
          return link ? (
            <a
              key={part}
              href={link.href}
              target="_blank"
              rel="noreferrer"
              className="text-fg underline decoration-line-strong underline-offset-4 hover:decoration-current"
            >
              {link.label}
            </a>
          ) : (
            part
          );
        })}
      </label>
    </div>
  );
}
