import { type ClipboardEvent, type KeyboardEvent, useId, useRef } from 'react';
import { Label } from '@/components/ui';
import { fieldLook } from '@/components/ui/look';
import { fillPlaceholders, useLabelTexts, useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { INVITATION_CODE_LENGTH } from './use-auth-form';

interface InvitationCodeInputProps {
  readonly code: string;
  readonly onChange: (code: string) => void;
  readonly readOnly: boolean;
}

const POSITIONS = Array.from({ length: INVITATION_CODE_LENGTH }, (_, position) => position);

/** Shows one box per character. Typing, deleting and pasting work as in a single field. */
export function InvitationCodeInput({ code, onChange, readOnly }: InvitationCodeInputProps) {
  const label = useLanguage().t.invitation.input.placeholder;
  const { codeCharacter } = useLabelTexts();
  const labelId = useId();
  const boxes = useRef<HTMLDivElement>(null);
  const focus = (position: number) => {
    const box = boxes.current?.children[Math.min(Math.max(position, 0), INVITATION_CODE_LENGTH - 1)];
    if (box instanceof HTMLInputElement) box.focus();
  };

  const type = (given: string, box: number) => {
    const character = /[A-Z0-9]$/.exec(given.toUpperCase())?.[0];
    if (!character) return;
    const position = Math.min(box, code.length); // leaves no gap
    onChange((code.slice(0, position) + character + code.slice(position + 1)).slice(0, INVITATION_CODE_LENGTH));
    focus(position + 1);
  };
  const erase = (box: number) => {
    const position = code[box] ? box : box - 1;
    if (position < 0) return;
    onChange(code.slice(0, position) + code.slice(position + 1));
    focus(position);
  };
  const handleKey = (event: KeyboardEvent, box: number) => {
    if (readOnly || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === 'Backspace') erase(box);
    else if (event.key === 'ArrowLeft') focus(box - 1);
    else if (event.key === 'ArrowRight') focus(box + 1);
    else if (/^[a-z0-9]$/i.test(event.key)) type(event.key, box);
    else return;
    event.preventDefault();
  };
  const paste = (event: ClipboardEvent) => {
    event.preventDefault();
    const pasted = event.clipboardData
      .getData('text')
      .toUpperCase()
      .replace(/[^A-Z0-9]/g, '')
      .slice(0, INVITATION_CODE_LENGTH);
    if (readOnly || !pasted) return;
    onChange(pasted);
    focus(pasted.length);
  };

  return (
    <div className="flex flex-col gap-1.5">
      <Label id={labelId} className="text-body">
        {label}
      </Label>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a look of its own */}
      <div ref={boxes} role="group" aria-labelledby={labelId} className="flex gap-2">
        {POSITIONS.map((position) => (
          <input
            key={position}
            aria-label={fillPlaceholders(codeCharacter, { place: position + 1 })}
            placeholder="·"
            autoComplete="off"
            readOnly={readOnly}
            value={code[position] ?? ''}
            // On-screen keyboards don't report which key was pressed.
            onChange={(event) => type(event.target.value, position)}
            onKeyDown={(event) => handleKey(event, position)}
            onPaste={paste}
            onFocus={(event) => event.target.select()}
            className={cn(
              'h-10 w-0 min-w-0 flex-1 rounded-control text-center font-mono text-body outline-none focus:border-primary focus:bg-canvas',
              fieldLook,
            )}
          />
        ))}
      </div>
    </div>
  );
}
