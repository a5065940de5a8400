import { ChevronDown, Download, Eye, FolderOpen, ImageDown, LogOut, Pipette, Save, Spline, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import {
  Badge,
  Button,
  Card,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  EmptyState,
  IconButton,
  Input,
  Label,
  Notice,
  NumberField,
  OptionCard,
  Row,
  Segments,
  Skeleton,
  Slider,
  Spinner,
  Toast,
  ToastClose,
  ToastDescription,
  ToastProvider,
  ToastTitle,
  type ToastVariant,
  ToastViewport,
  Tooltip,
} from '@/components/ui';
import { Column } from './frame';

function Menu() {
  return (
    <DropdownMenu defaultOpen modal={false}>
      <DropdownMenuTrigger asChild>
        <Button icon={<ChevronDown />}>File</Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="w-54">
        <DropdownMenuItem icon={<FolderOpen />}>Open Edit</DropdownMenuItem>
        <DropdownMenuItem icon={<Save />}>Save Edit</DropdownMenuItem>
        <DropdownMenuItem icon={<ImageDown />}>Export as PNG</DropdownMenuItem>
        <DropdownMenuItem icon={<Spline />} disabled>
          Vectorize
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem icon={<LogOut />} destructive>
          Quit Glimbra
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function ColourPanel() {
  const [hue, setHue] = useState(33);
  const [alpha, setAlpha] = useState(100);
  const [format, setFormat] = useState('hex');
  const hues = 'linear-gradient(to right, red, yellow, lime, cyan, blue, magenta, red)';
  return (
    <div className="w-64 rounded-float bg-float p-3 shadow-menu">
      <div
        className="mb-2 h-40 rounded-control"
        style={{
          background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, hsl(${hue} 100% 50%))`,
        }}
      />
      <Row label="Hue" labelClassName="w-9">
        <Slider label="Hue" rail={hues} value={hue} max={360} onValueChange={setHue} />
      </Row>
      <Row label="Alpha" labelClassName="w-9">
        <Slider label="Alpha" value={alpha} onValueChange={setAlpha} />
        <NumberField label="Alpha" unit="%" min={0} max={100} value={alpha} onValueChange={setAlpha} />
      </Row>
      <Segments
        label="Color Code"
        value={format}
        onValueChange={setFormat}
        className="mt-1 mb-2"
        options={['hex', 'rgb', 'hsl'].map((value) => ({ value, label: value.toUpperCase() }))}
      />
      <div className="flex gap-1.5">
        <Input className="flex-1" inputClassName="font-mono text-meta" aria-label="Color" defaultValue="#FFB978FF" />
        <IconButton variant="secondary" label="Pick color from screen" icon={<Pipette />} />
      </div>
    </div>
  );
}

const toasts: [ToastVariant, string, string][] = [
  ['success', 'Signed in', 'Glimbra App is connected to your account.'],
  ['destructive', 'Sign in failed', 'Please try again.'],
  ['default', 'Already added', 'This image is already in your references.'],
];

function Toasts() {
  return (
    <ToastProvider duration={Number.POSITIVE_INFINITY}>
      {toasts.map(([variant, title, description]) => (
        <Toast key={title} variant={variant} defaultOpen>
          <div>
            <ToastTitle>{title}</ToastTitle>
            <ToastDescription>{description}</ToastDescription>
          </div>
          <ToastClose aria-label="Close" />
        </Toast>
      ))}
      <ToastViewport className="static z-0 gap-2.5 sm:static" />
    </ToastProvider>
  );
}

function Cards() {
  const [shadow, setShadow] = useState(true);
  const [glass, setGlass] = useState(false);
  const [kind, setKind] = useState('soft');
  const [blur, setBlur] = useState(20);
  const [opacity, setOpacity] = useState(38);
  return (
    <div className="flex flex-col gap-2 rounded-float bg-panel p-3">
      <OptionCard title="Enable Shadow" checked={shadow} onCheckedChange={setShadow} defaultOpen>
        <Segments
          label="Shadow Type"
          value={kind}
          onValueChange={setKind}
          options={[
            { value: 'soft', label: 'Soft Shadow' },
            { value: 'long', label: 'Long Shadow' },
          ]}
        />
        <Row label="Blur Radius">
          <Slider label="Blur Radius" max={50} value={blur} onValueChange={setBlur} />
          <NumberField label="Blur Radius" unit="px" min={0} max={50} value={blur} onValueChange={setBlur} />
        </Row>
        <Row label="Opacity">
          <Slider label="Opacity" value={opacity} onValueChange={setOpacity} />
          <NumberField label="Opacity" unit="%" min={0} max={100} value={opacity} onValueChange={setOpacity} />
        </Row>
      </OptionCard>
      <OptionCard
        title="Enable Liquid Glass"
        description="Apple-style highlight rim treatment"
        checked={glass}
        onCheckedChange={setGlass}
      >
        <p className="text-fg-muted">Settings</p>
      </OptionCard>
      <Card
        media={<span className="size-8 rounded-control bg-linear-135 from-[#fff3dc] to-[#ffb978]" />}
        title="Layer 1"
        badges={['Linear', 'Squircle']}
        selected
        onSelect={() => {}}
        actions={
          <>
            <IconButton size="sm" label="Hide layer" icon={<Eye />} />
            <IconButton size="sm" label="Remove layer" icon={<Trash2 />} />
          </>
        }
      />
    </div>
  );
}

export function Floats() {
  return (
    <div className="flex flex-wrap gap-7.5 pt-3">
      <Column title="Menu and tooltip" className="w-54.5">
        <Menu />
        <div className="mt-48 ml-4">
          <Tooltip content="Switch background" open side="bottom">
            <Button>Background</Button>
          </Tooltip>
        </div>
      </Column>
      <Column title="Colour picker" className="w-64.5">
        <ColourPanel />
      </Column>
      <Column title="Toasts and error" className="w-80">
        <Toasts />
        <Notice className="mt-4">Failed to save file</Notice>
        <Notice variant="warning" className="mt-2">
          Please update your browser for proper functionality
        </Notice>
      </Column>
      <Column title="Card, open and closed" className="w-102">
        <Cards />
      </Column>
    </div>
  );
}

export function Dialogs() {
  return (
    <div className="flex flex-wrap gap-5 pt-3">
      <Column title="Dialog" className="w-160">
        <div className="flex h-94 items-center justify-center rounded-float bg-[#000]/50">
          <Dialog>
            <DialogTrigger asChild>
              <Button>Open</Button>
            </DialogTrigger>
            <AppNameDialog />
          </Dialog>
        </div>
      </Column>
      <Column title="Empty" className="w-77">
        <EmptyState
          className="h-94 rounded-float border border-line"
          title="No Preview Available"
          description="Select an image from the library or generate a new one to start editing"
        />
      </Column>
      <Column title="Busy" className="w-77">
        <div className="h-94 rounded-float bg-panel p-4">
          <p className="flex h-7 items-center gap-2 text-fg-muted">
            <Spinner /> Splitting icons...
          </p>
          <div className="my-3 mb-4 grid grid-cols-3 gap-3">
            {['a', 'b', 'c', 'd', 'e', 'f'].map((key) => (
              <Skeleton key={key} className="aspect-square" />
            ))}
          </div>
          <Button variant="primary" size="action" busy icon={<Download />}>
            Exporting...
          </Button>
        </div>
      </Column>
    </div>
  );
}

export function AppNameDialog({ children }: { children?: ReactNode }) {
  return (
    <DialogContent>
      <DialogHeader>
        <DialogTitle>React Native iOS app name</DialogTitle>
        <DialogDescription>Used to target the iOS folder that receives exported assets.</DialogDescription>
      </DialogHeader>
      <div>
        <Label htmlFor="app-name" className="text-body">
          iOS AppName
        </Label>
        <Input id="app-name" size="lg" className="mt-1 mb-2" defaultValue="HelloWorld" />
        <p className="text-fg-faint text-meta">
          Use the folder name under your project's ios/ directory, for example HelloWorld.
        </p>
      </div>
      {children}
      <DialogFooter>
        <Button size="lg">Cancel</Button>
        <Button size="lg" variant="primary">
          Save and export
        </Button>
      </DialogFooter>
    </DialogContent>
  );
}

const languages = [
  [
    'en',
    'Icon Properties',
    'Scale',
    'Position Offset',
    'Soft Shadow',
    'Long Shadow',
    'Enable Liquid Glass',
    'Apple-style highlight rim treatment',
    'Export Icons',
  ],
  ['zh', '图标属性', '缩放', '位置偏移', '柔和阴影', '长阴影', '启用液态玻璃', 'Apple 风格的高光边缘效果', '导出图标'],
  [
    'ja',
    'アイコンのプロパティ',
    '拡大率',
    '位置オフセット',
    'ソフトシャドウ',
    'ロングシャドウ',
    'リキッドグラスを有効にする',
    'Apple 風のハイライトで縁を仕上げます',
    'アイコンを書き出す',
  ],
  [
    'ko',
    '아이콘 속성',
    '크기',
    '위치 오프셋',
    '부드러운 그림자',
    '긴 그림자',
    '리퀴드 글라스 사용',
    'Apple 스타일 하이라이트 테두리 효과',
    '아이콘 내보내기',
  ],
] as const;

function Language({ words }: { words: (typeof languages)[number] }) {
  const [language, title, scaleLabel, offset, soft, long, glass, description, action] = words;
  const [scale, setScale] = useState(112);
  const [x, setX] = useState(0);
  const [y, setY] = useState(-2);
  const [kind, setKind] = useState('soft');
  return (
    <section lang={language} className="min-w-0 rounded-float bg-panel p-4">
      <h3 className="mb-2 font-semibold">{title}</h3>
      <Row label={scaleLabel}>
        <Slider label={scaleLabel} value={scale} max={200} neutral={100} onValueChange={setScale} />
        <NumberField label={scaleLabel} unit="%" value={scale} onValueChange={setScale} />
      </Row>
      <Row label={offset}>
        <NumberField mark="X" label="X" min={-100} max={100} value={x} onValueChange={setX} className="ml-auto w-14" />
        <NumberField mark="Y" label="Y" min={-100} max={100} value={y} onValueChange={setY} className="w-14" />
      </Row>
      <Segments
        label={title}
        value={kind}
        onValueChange={setKind}
        className="my-1"
        options={[
          { value: 'soft', label: soft },
          { value: 'long', label: long },
        ]}
      />
      <OptionCard title={glass} description={description} checked onCheckedChange={() => {}} className="mt-2 mb-3">
        {null}
      </OptionCard>
      <Button variant="primary" size="action" icon={<Download />}>
        {action}
        <Badge variant="on-primary">4</Badge>
      </Button>
    </section>
  );
}

export function Languages() {
  return (
    <Column title="Four languages, one measure">
      <div className="grid grid-cols-4 gap-5 max-xl:grid-cols-3">
        {languages.map((words) => (
          <Language key={words[0]} words={words} />
        ))}
      </div>
    </Column>
  );
}
