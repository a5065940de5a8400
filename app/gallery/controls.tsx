import { Download, Pencil, Sparkles, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import {
  Button,
  type ButtonVariant,
  Card,
  Checkbox,
  Icon,
  Input,
  MultiSegments,
  NumberField,
  OptionTileButton,
  Segments,
  Slider,
  Switch,
  Thumbnail,
} from '@/components/ui';
import { Sample, Sheet } from './frame';

const heading = 'text-fg-faint text-meta';

const buttons: [string, ButtonVariant, string, ReactNode?][] = [
  ['Primary', 'primary', 'Export', <Download key="icon" />],
  ['Tonal', 'tonal', 'Generate', <Sparkles key="icon" />],
  ['Secondary', 'secondary', 'Cancel'],
  ['Ghost', 'ghost', 'Edit', <Pencil key="icon" />],
  ['Destructive', 'destructive', 'Delete', <Trash2 key="icon" />],
];

export function Buttons() {
  return (
    <Sheet title="Buttons" className="w-187">
      <div className="grid grid-cols-[80px_repeat(6,106px)] items-center justify-items-start gap-y-2.5">
        <span />
        {['Rest', 'Hover', 'Pressed', 'Focus', 'Disabled', 'Busy'].map((name) => (
          <span key={name} className={heading}>
            {name}
          </span>
        ))}
        {buttons.map(([name, variant, label, icon]) => (
          <div key={name} className="contents">
            <span className={heading}>{name}</span>
            {['', 'hover', 'hover active', 'focus-visible'].map((state) => (
              <Button key={state} variant={variant} icon={icon} data-show={state}>
                {label}
              </Button>
            ))}
            <Button variant={variant} icon={icon} disabled>
              {label}
            </Button>
            <Button variant={variant} icon={icon ?? <Pencil />} busy>
              {label}
            </Button>
          </div>
        ))}
      </div>
    </Sheet>
  );
}

export function Fields() {
  const [name, setName] = useState('MyApp');
  const [size, setSize] = useState(64);
  const [amount, setAmount] = useState(60);
  const number = { label: 'Size', unit: 'px', value: size, onValueChange: setSize };
  const slider = { label: 'Amount', value: amount, onValueChange: setAmount, className: 'w-19.5 flex-none' };
  return (
    <Sheet title="Fields" className="w-132">
      <div className="grid grid-cols-[58px_repeat(5,88px)] items-center justify-items-start gap-y-2.5 [&_.field]:w-19.5">
        <span />
        {['Rest', 'Hover', 'Focus', 'Invalid', 'Disabled'].map((state) => (
          <span key={state} className={heading}>
            {state}
          </span>
        ))}
        <span className={heading}>Text</span>
        <Input className="field" placeholder="Name" aria-label="Name" />
        {['hover', 'focus-within'].map((state) => (
          <Input
            key={state}
            className="field"
            data-show={state}
            value={name}
            aria-label="Name"
            onChange={(event) => setName(event.target.value)}
          />
        ))}
        <Input className="field" defaultValue="My/App" invalid aria-label="Name" />
        <Input className="field" defaultValue="MyApp" disabled aria-label="Name" />

        <span className={heading}>Number</span>
        <NumberField {...number} />
        <NumberField {...number} data-show="hover" />
        <NumberField {...number} data-show="focus-within" />
        <NumberField {...number} value={9} onValueChange={() => {}} invalid />
        <NumberField {...number} disabled />

        <span className={heading}>Slider</span>
        <Slider {...slider} />
        <Slider {...slider} data-show="hover" />
        <Slider {...slider} data-show="focus-within focus-inside" />
        <span />
        <Slider {...slider} disabled />

        <span className={heading}>Switch</span>
        <Switch aria-label="Switch" />
        <Switch aria-label="Switch" defaultChecked data-show="hover" />
        <Switch aria-label="Switch" defaultChecked data-show="focus-visible" />
        <span />
        <Switch aria-label="Switch" defaultChecked disabled />

        <span className={heading}>Check</span>
        <div className="flex gap-2">
          <Checkbox aria-label="Check" />
          <Checkbox aria-label="Check" checked="indeterminate" />
        </div>
        <Checkbox aria-label="Check" defaultChecked data-show="hover" />
        <Checkbox aria-label="Check" defaultChecked data-show="focus-visible" />
        <span />
        <Checkbox aria-label="Check" defaultChecked disabled />
      </div>
    </Sheet>
  );
}

export function Tiles() {
  const [fill, setFill] = useState('linear');
  const [scales, setScales] = useState(['1x', '2x']);
  const cube = <Icon icon="ph:cube-fill" width={22} />;
  const android = <Icon icon="devicon:android" width={20} />;
  const card = { media: android, title: 'Android', detail: <span className="font-mono">7 sizes</span> };
  return (
    <Sheet title="Tiles, cards and choices">
      <div className="flex flex-wrap items-start justify-between gap-y-4">
        <div className="flex gap-3 [&_button]:w-19">
          <Sample name="Rest">
            <OptionTileButton label="3D Render" icon={cube} selected={false} />
          </Sample>
          <Sample name="Hover">
            <OptionTileButton label="3D Render" icon={cube} selected={false} data-show="hover" />
          </Sample>
          <Sample name="Selected">
            <OptionTileButton label="3D Render" icon={cube} selected animate />
          </Sample>
          <Sample name="Focus">
            <OptionTileButton label="3D Render" icon={cube} selected data-show="focus-visible" />
          </Sample>
          <Sample name="Disabled">
            <OptionTileButton label="3D Render" icon={cube} selected={false} disabled />
          </Sample>
        </div>
        <div className="flex gap-3">
          <Sample name="Rest">
            <Thumbnail label="Boat">
              <div className="size-full bg-linear-to-b from-[#ff9d6c] to-[#f2533a]" />
            </Thumbnail>
          </Sample>
          <Sample name="Selected">
            <Thumbnail label="Night" selected>
              <div className="size-full bg-linear-to-b from-[#2b4a77] to-[#12233e]" />
            </Thumbnail>
          </Sample>
          <Sample name="Transparent">
            <Thumbnail label="Star">
              <Icon icon="ph:star-fill" width={56} className="m-auto text-[#111]" />
            </Thumbnail>
          </Sample>
        </div>
        <div className="flex w-137 flex-col gap-2.5">
          <div className="grid grid-cols-4 gap-3 [&_figure]:items-stretch [&_figure]:text-center">
            <Sample name="Rest">
              <Card {...card} selected={false} onSelect={() => {}} checkMark />
            </Sample>
            <Sample name="Hover">
              <Card {...card} selected={false} onSelect={() => {}} checkMark data-show="hover" />
            </Sample>
            <Sample name="Selected">
              <Card {...card} selected onSelect={() => {}} checkMark />
            </Sample>
            <Sample name="Focus">
              <Card {...card} selected onSelect={() => {}} checkMark data-show="focus-visible" />
            </Sample>
          </div>
          <div className="grid grid-cols-2 gap-3">
            <Segments
              label="Fill"
              value={fill}
              onValueChange={setFill}
              options={[
                { value: 'solid', label: 'Solid' },
                { value: 'linear', label: 'Linear' },
                { value: 'radial', label: 'Radial' },
              ]}
            />
            <MultiSegments
              label="Scale"
              value={scales}
              onValueChange={setScales}
              options={['1x', '2x', '3x', '4x'].map((scale) => ({ value: scale, label: scale }))}
            />
          </div>
        </div>
      </div>
    </Sheet>
  );
}
