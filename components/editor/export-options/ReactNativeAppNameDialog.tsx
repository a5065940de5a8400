import { type FormEvent, useId } from 'react';
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Input,
  Label,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import { getReactNativeIosAppIconBasePath } from '@/lib/generator/preset-support/export-metadata';

export interface ReactNativeAppNameDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly appName: string;
  readonly onAppNameChange: (name: string) => void;
  readonly onConfirm: () => void;
  readonly isValid: boolean;
  /** Set when an export needs the name, which then can't be left empty. */
  readonly pendingExport?: boolean;
}

export function ReactNativeAppNameDialog({
  open,
  onOpenChange,
  appName,
  onAppNameChange,
  onConfirm,
  isValid,
  pendingExport = false,
}: ReactNativeAppNameDialogProps) {
  const { common, iconGenerator } = useLanguage().t;
  const t = iconGenerator.exportReadiness;
  const id = useId();
  const isInvalid = appName !== '' && !isValid;
  const confirm = (event: FormEvent) => {
    event.preventDefault();
    onConfirm();
  };
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <form onSubmit={confirm} className="grid gap-6">
          <DialogHeader>
            <DialogTitle>{t.reactNativeDialogTitle}</DialogTitle>
            <DialogDescription>{t.reactNativeDialogDescription}</DialogDescription>
          </DialogHeader>
          <div className="grid gap-2">
            <Label htmlFor={id} className="text-body">
              {t.reactNativeAppNameLabel}
            </Label>
            <Input
              id={id}
              size="lg"
              value={appName}
              placeholder={t.appNamePlaceholder}
              invalid={isInvalid}
              aria-describedby={`${id}-hint`}
              autoComplete="off"
              spellCheck={false}
              onChange={(event) => onAppNameChange(event.target.value)}
            />
            <p id={`${id}-hint`} className="text-fg-faint text-ui">
              {t.reactNativeDialogHint}
            </p>
            {isInvalid && (
              <p role="alert" className="text-destructive text-ui">
                {t.reactNativeDialogInvalid}
              </p>
            )}
          </div>
          <div className="grid gap-2">
            <span className="text-body text-fg-muted">{t.reactNativePathPreviewLabel}</span>
            <code className="break-all rounded-control bg-canvas px-2.5 py-2 font-mono text-fg-muted text-ui">
              {getReactNativeIosAppIconBasePath(appName.trim() || t.appNamePlaceholder)}
            </code>
          </div>
          <DialogFooter>
            <Button size="lg" onClick={() => onOpenChange(false)}>
              {common.cancel}
            </Button>
            <Button
              size="lg"
              variant="primary"
              type="submit"
              disabled={!isValid && (pendingExport || appName.trim() !== '')}
            >
              {pendingExport ? t.saveAndExport : common.save}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
