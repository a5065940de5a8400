import { useId } from 'react';
import { Input, type InputProps, Label } from '@/components/ui';

export function Field({ label, ...input }: Omit<InputProps, 'id' | 'size'> & { readonly label: string }) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <Label htmlFor={id} className="text-body">
        {label}
      </Label>
      <Input id={id} size="lg" {...input} />
    </div>
  );
}
