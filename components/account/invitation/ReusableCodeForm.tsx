/*
 * Collects an optional custom code and an optional limit of uses, and passes them to the parent as
 * one request. The inputs are held as typed and interpreted on submit, while the code is also
 * checked on each change to show the rule and block the button. The form doesn't close itself: the
 * parent removes it after success, which discards the state.
 */
import { type FormEvent, useId, useState } from 'react';
import { Button, Input, Label, Segments } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { CODE_LENGTH, isCustomCodeValid, readMaxUses } from './code-rules';
import type { ReusableCodeRequest } from './use-invitations';

export interface ReusableCodeFormProps {
  readonly isGenerating: boolean;
  readonly onCreate: (request: ReusableCodeRequest) => void;
}

/** Creates a code that several people can use. The input is discarded when the form closes. */
export function ReusableCodeForm({ isGenerating, onCreate }: ReusableCodeFormProps) {
  const texts = useLanguage().t.invitation.reusableForm;
  // Holds upper case, because the field converts what is typed: launch26 becomes LAUNCH26.
  const [code, setCode] = useState('');
  const [maxUses, setMaxUses] = useState('');
  // Kept apart from the number, so that switching to unlimited and back doesn't lose what was
  // typed.
  const [limit, setLimit] = useState<'unlimited' | 'limited'>('unlimited');
  const id = useId();
  // True for the empty field as well, so the form can be submitted without a custom code.
  const isValid = isCustomCodeValid(code);

  const create = (event: FormEvent) => {
    // Without this, the browser would submit the form itself and load a new page.
    event.preventDefault();
    // Checked here as well as on the button, so that a submit during a running request can't
    // create a second code.
    if (isGenerating || !isValid) return;
    // Blank text becomes undefined, which leaves the choice of a code to the service. A typed 30
    // is sent as 30 if the limit is on, and as null if it is off, even though the disabled field
    // still shows it.
    onCreate({ code: code.trim() || undefined, maxUses: limit === 'limited' ? readMaxUses(maxUses) : null });
  };

  return (
    <form onSubmit={create} className="flex flex-col gap-3">
      <h3 className="font-semibold text-body text-fg">{texts.title}</h3>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={`${id}-code`}>{texts.customCode}</Label>
        <Input
          id={`${id}-code`}
          size="lg"
          inputClassName="font-mono"
          placeholder="ABCD1234"
          autoComplete="off"
          spellCheck={false}
          maxLength={CODE_LENGTH}
          invalid={!isValid}
          aria-describedby={`${id}-rule`}
          value={code}
          onChange={({ target }) => setCode(target.value.toUpperCase())}
        />
        <p id={`${id}-rule`} className="text-destructive text-ui" aria-live="polite">
          {!isValid && texts.invalidCode}
        </p>
      </div>
      <div className="flex items-center gap-3">
        <Label id={`${id}-uses`} className="flex-1">
          {texts.maxUses}
        </Label>
        <Segments
          aria-labelledby={`${id}-uses`}
          className="w-48"
          value={limit}
          onValueChange={setLimit}
          options={[
            { value: 'unlimited', label: texts.unlimited },
            { value: 'limited', label: texts.limited },
          ]}
        />
        <Input
          type="number"
          min={1}
          placeholder="100"
          aria-labelledby={`${id}-uses`}
          disabled={limit === 'unlimited'}
          className="w-20"
          value={maxUses}
          onChange={({ target }) => setMaxUses(target.value)}
        />
      </div>
      <Button type="submit" variant="primary" size="lg" className="self-end" busy={isGenerating} disabled={!isValid}>
        {texts.create}
      </Button>
    </form>
  );
}
