import { type ReactNode, useEffect, useState } from 'react';
import { BusyVeil } from '../BusyVeil';
import { EditStage } from '../EditFrame';
import { prepareSvgForPreview } from './svg-preview';

interface VectorStageProps {
  readonly svg: string | null;
  readonly alt: string;
  /** Said over the drawing while the next one is made. */
  readonly busyText: string | null;
  /** In place of the drawing. */
  readonly error: string | null;
  /** In place of a drawing that isn't there yet. */
  readonly children?: ReactNode;
}

export function VectorStage({ svg, alt, busyText, error, children }: VectorStageProps) {
  const address = useSvgAddress(svg);
  return (
    <EditStage>
      <div className="@container-size absolute inset-8 flex items-center justify-center">
        <div className="relative flex size-[min(400px,100cqw,100cqh)] items-center justify-center">
          {error ? (
            <p role="alert" className="max-w-80 text-pretty text-center text-destructive text-ui">
              {error}
            </p>
          ) : address ? (
            <img src={address} alt={alt} className="checkered-large size-full object-contain shadow-stage" />
          ) : (
            !busyText && children
          )}
          <BusyVeil text={busyText} />
        </div>
      </div>
    </EditStage>
  );
}

/** As an image: in the page, the drawing's own styles would reach the whole window. */
function useSvgAddress(svg: string | null): string | null {
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    if (svg === null) return setAddress(null);
    const made = URL.createObjectURL(new Blob([prepareSvgForPreview(svg)], { type: 'image/svg+xml' }));
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [svg]);
  return address;
}
