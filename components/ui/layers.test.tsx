import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button } from './Button';
import { ContextMenu, ContextMenuContent, ContextMenuItem, ContextMenuTrigger } from './ContextMenu';
import { Dialog, DialogContent, DialogDescription, DialogTitle, DialogTrigger } from './Dialog';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './DropdownMenu';
import { EmptyState } from './EmptyState';
import { HoverCard, HoverCardContent, HoverCardTrigger } from './HoverCard';
import { Input } from './Input';
import { layers } from './layers';
import { Notice } from './Notice';
import { Popover, PopoverContent, PopoverTrigger } from './Popover';
import { Select } from './Select';

const levelOf = (element: Element) => Number(getComputedStyle(element).zIndex);

/** Whether the element is the topmost one at its centre, and so takes clicks there. */
function isOnTop(element: Element) {
  const { left, top, width, height } = element.getBoundingClientRect();
  const hit = document.elementFromPoint(left + width / 2, top + height / 2);
  return hit !== null && element.contains(hit);
}

function Menu({ zIndex, className }: { zIndex?: number; className?: string }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger>Menu</DropdownMenuTrigger>
      <DropdownMenuContent zIndex={zIndex} className={className}>
        <DropdownMenuItem>Rename</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

test('the stacking levels equal those of the design tokens', () => {
  const tokens = getComputedStyle(document.documentElement);
  const token = (name: string) => Number(tokens.getPropertyValue(name));
  expect(layers).toEqual({
    menu: token('--z-menu'),
    contextMenu: token('--z-context-menu'),
    overDialog: token('--z-over-dialog'),
    menuOverDialog: token('--z-menu-over-dialog'),
  });
});

test('a menu keeps its level whatever its classes say', async () => {
  const screen = await render(<Menu className="z-(--z-confetti)" />);
  await screen.getByText('Menu').click();
  expect(levelOf(page.getByRole('menu').element())).toBe(1000);
});

test("a menu doesn't hide messages from screen readers, which would read them out again when it closes", async () => {
  await render(
    <>
      <Notice>Disk full</Notice>
      <EmptyState role="status" title="Nothing found" />
      <Menu />
    </>,
  );
  await page.getByText('Menu').click();
  await expect.element(page.getByRole('menu')).toBeVisible();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Disk full');
  await expect.element(page.getByRole('status')).toHaveTextContent('Nothing found');
});

test('lists, menus and a second dialog open above a dialog', async () => {
  await render(
    <Dialog defaultOpen>
      <DialogContent>
        <DialogTitle>First</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
        <Select label="Factor" value="2" onValueChange={() => {}} options={[{ value: '2', label: '2x' }]} />
        <Popover>
          <PopoverTrigger>More</PopoverTrigger>
          <PopoverContent>
            <Select label="Format" value="a" onValueChange={() => {}} options={[{ value: 'a', label: 'PNG' }]} />
          </PopoverContent>
        </Popover>
        <Menu zIndex={layers.menuOverDialog} />
        <Dialog>
          <DialogTrigger>Second</DialogTrigger>
          <DialogContent overlayClassName="z-(--z-over-dialog)" className="z-(--z-over-dialog)">
            <DialogTitle>Over it</DialogTitle>
            <DialogDescription>Dialog</DialogDescription>
          </DialogContent>
        </Dialog>
      </DialogContent>
    </Dialog>,
  );
  const first = page.getByRole('dialog', { name: 'First' });
  expect(levelOf(first.element())).toBe(10000);

  await page.getByRole('combobox', { name: 'Factor' }).click();
  await expect.poll(() => isOnTop(page.getByRole('option', { name: '2x' }).element())).toBe(true);
  await userEvent.keyboard('{Escape}');

  await first.getByText('More').click();
  await page.getByRole('combobox', { name: 'Format' }).click();
  await expect.poll(() => isOnTop(page.getByRole('option', { name: 'PNG' }).element())).toBe(true);
  await userEvent.keyboard('{Escape}{Escape}');

  await first.getByRole('button', { name: 'Menu' }).click();
  await expect.poll(() => isOnTop(page.getByRole('menuitem', { name: 'Rename' }).element())).toBe(true);
  await userEvent.keyboard('{Escape}');

  await first.getByRole('button', { name: 'Second' }).click();
  await expect.poll(() => isOnTop(page.getByRole('heading', { name: 'Over it' }).element())).toBe(true);
});

test('a dialog takes the focus, keeps it, and gives it back', async () => {
  const screen = await render(
    <Dialog>
      <DialogTrigger asChild>
        <Button>Open</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogTitle>Name</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
        <Input aria-label="App name" />
        <Button>Save</Button>
      </DialogContent>
    </Dialog>,
  );
  const trigger = screen.getByRole('button', { name: 'Open' });
  await trigger.click();
  const field = page.getByLabelText('App name');
  await expect.element(field).toHaveFocus();
  // Tab skips the close button: from the last control, the focus returns to the first.
  await userEvent.tab();
  await expect.element(page.getByRole('button', { name: 'Save' })).toHaveFocus();
  await userEvent.tab();
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(trigger).toHaveFocus();
});

test('a dialog without a trigger gives the focus back to the button, or to the menu it was opened from', async () => {
  function Opened() {
    const [open, setOpen] = useState(false);
    return (
      <>
        <Button onClick={() => setOpen(true)}>Open</Button>
        <DropdownMenu>
          <DropdownMenuTrigger>Menu</DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuItem onSelect={() => setOpen(true)}>Rename</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <Dialog open={open} onOpenChange={setOpen}>
          <DialogContent>
            <DialogTitle>Name</DialogTitle>
            <DialogDescription>Dialog</DialogDescription>
            <Button>Save</Button>
          </DialogContent>
        </Dialog>
      </>
    );
  }
  await render(<Opened />);
  const button = (name: string) => page.getByRole('button', { name });
  await button('Open').click();
  await expect.element(button('Save')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Open')).toHaveFocus();

  await userEvent.keyboard('{Tab}{Enter}{Enter}');
  await expect.element(button('Save')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Menu')).toHaveFocus();
});

test('a dialog returns the focus to the element that had it before the menu or dialog that opened it', async () => {
  function Opened() {
    const [open, setOpen] = useState<'first' | 'second' | null>(null);
    const show = (name: 'first' | 'second', next: 'second' | null) => (
      <Dialog open={open === name} onOpenChange={(isOpen) => !isOpen && setOpen(null)}>
        <DialogContent>
          <DialogTitle>{name}</DialogTitle>
          <DialogDescription>Dialog</DialogDescription>
          <Button onClick={() => setOpen(next)}>Leave {name}</Button>
        </DialogContent>
      </Dialog>
    );
    return (
      <>
        <ContextMenu>
          <ContextMenuTrigger asChild>
            <Button>Picture</Button>
          </ContextMenuTrigger>
          <ContextMenuContent>
            <ContextMenuItem onSelect={() => setOpen('first')}>Edit</ContextMenuItem>
          </ContextMenuContent>
        </ContextMenu>
        {show('first', 'second')}
        {show('second', null)}
      </>
    );
  }
  await render(<Opened />);
  const button = page.getByRole('button', { name: 'Picture' });
  await button.click({ button: 'right' });
  await page.getByRole('menuitem').click();
  await page.getByRole('button', { name: 'Leave first' }).click();
  await expect.element(page.getByRole('button', { name: 'Leave second' })).toHaveFocus();
  await expect.element(page.getByRole('dialog', { name: 'first' })).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'Leave second' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(button).toHaveFocus();
});

test('when the button that opened a dialog is gone, the focus stays in the dialog below', async () => {
  function Opened() {
    const [step, setStep] = useState<'closed' | 'list' | 'question' | 'deleted'>('closed');
    return (
      <>
        <Button onClick={() => setStep('list')}>Page</Button>
        <Dialog open={step !== 'closed'} onOpenChange={() => setStep('closed')}>
          <DialogContent>
            <DialogTitle>List</DialogTitle>
            <DialogDescription>Dialog</DialogDescription>
            {step !== 'deleted' && <Button onClick={() => setStep('question')}>Row</Button>}
          </DialogContent>
        </Dialog>
        <Dialog open={step === 'question'}>
          <DialogContent>
            <DialogTitle>Question</DialogTitle>
            <DialogDescription>Dialog</DialogDescription>
            <Button onClick={() => setStep('deleted')}>Delete</Button>
          </DialogContent>
        </Dialog>
      </>
    );
  }
  await render(<Opened />);
  await page.getByRole('button', { name: 'Page' }).click();
  await page.getByRole('button', { name: 'Row' }).click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.element(page.getByRole('dialog', { name: 'List' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Page' })).toHaveFocus();
});

test('a dialog that is taller than the window keeps its close button in the corner', async () => {
  await render(
    <Dialog defaultOpen>
      <DialogContent>
        <DialogTitle>Long</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
        <div style={{ height: 3000 }} />
      </DialogContent>
    </Dialog>,
  );
  const panel = page.getByRole('dialog').element();
  const cross = page.getByRole('button', { name: 'Close' }).element() as HTMLElement;
  const measure = () => cross.offsetTop - panel.scrollTop;
  const before = measure();
  panel.scrollTop = 500;
  await expect.poll(() => panel.scrollTop).toBe(500);
  await expect.poll(measure).toBe(before);
});

test('without a close button, a dialog still closes on Escape, unless the caller prevents it', async () => {
  const show = (keep: boolean) => (
    <Dialog key={String(keep)} defaultOpen>
      <DialogContent hideCloseButton onEscapeKeyDown={(event) => keep && event.preventDefault()}>
        <DialogTitle>Name</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
      </DialogContent>
    </Dialog>
  );
  const screen = await render(show(true));
  const dialog = page.getByRole('dialog');
  await expect.element(dialog).toBeVisible();
  expect(dialog.getByText('Close').query()).toBeNull();
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).toHaveAttribute('data-state', 'open');
  await screen.rerender(show(false));
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
});

test("a dialog opened by a double click isn't closed by its second press, but by a later one", async () => {
  const screen = await render(
    <Dialog>
      <DialogTrigger>Open</DialogTrigger>
      <DialogContent>
        <DialogTitle>Dialog</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
      </DialogContent>
    </Dialog>,
  );
  const soon = new PointerEvent('pointerdown', { bubbles: true });
  const later = new PointerEvent('pointerdown', { bubbles: true });
  Object.defineProperty(later, 'timeStamp', { value: Number.POSITIVE_INFINITY });
  const press = (down: PointerEvent) => {
    document.body.dispatchEvent(down);
    document.body.click();
  };
  await screen.getByText('Open').click();
  const dialog = page.getByRole('dialog').element();
  // The toolkit listens for presses from the next task on.
  await new Promise((done) => setTimeout(done));
  press(soon);
  await new Promise((done) => setTimeout(done));
  expect(dialog).toHaveAttribute('data-state', 'open');
  press(later);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a second Escape closes the dialog below while the upper one is still fading out', async () => {
  await render(
    <Dialog defaultOpen>
      <DialogContent>
        <DialogTitle>First</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
        <Dialog defaultOpen>
          <DialogContent ref={(panel) => panel?.style.setProperty('animation-duration', '60s', 'important')}>
            <DialogTitle>Second</DialogTitle>
            <DialogDescription>Dialog</DialogDescription>
          </DialogContent>
        </Dialog>
      </DialogContent>
    </Dialog>,
  );
  const [first, second] = [page.getByRole('dialog', { name: 'First' }), page.getByRole('dialog', { name: 'Second' })];
  await expect.element(second).toHaveAttribute('data-state', 'open');
  await userEvent.keyboard('{Escape}');
  await expect.element(second).toHaveAttribute('data-state', 'closed');
  await userEvent.keyboard('{Escape}');
  await expect.element(first).not.toBeInTheDocument();
  await expect.element(second).not.toBeInTheDocument();
});

test('an Escape closes the dialog below a menu that has faded out, before React has removed the menu', async () => {
  await render(
    <Dialog defaultOpen>
      <DialogContent>
        <DialogTitle>First</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
        <Menu />
      </DialogContent>
    </Dialog>,
  );
  await page.getByRole('button', { name: 'Menu' }).click();
  const menu = page.getByRole('menu').element();
  const pressAgain = ({ target }: Event) => {
    if (target !== menu || menu.getAttribute('data-state') !== 'closed') return;
    window.removeEventListener('animationend', pressAgain);
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  };
  window.addEventListener('animationend', pressAgain);
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.querySelector('[role="dialog"]')).toBeNull();
});

test('a hover card that is fading out leaves the Escape to the dialog', async () => {
  const show = (isHovered: boolean) => (
    <Dialog defaultOpen>
      <DialogContent>
        <DialogTitle>Crop</DialogTitle>
        <DialogDescription>Dialog</DialogDescription>
        <HoverCard open={isHovered}>
          <HoverCardTrigger>Example</HoverCardTrigger>
          <HoverCardContent ref={(card) => card?.style.setProperty('animation-duration', '60s', 'important')}>
            Picture
          </HoverCardContent>
        </HoverCard>
      </DialogContent>
    </Dialog>
  );
  const screen = await render(show(true));
  await expect.element(page.getByText('Picture')).toBeVisible();
  await screen.rerender(show(false));
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
