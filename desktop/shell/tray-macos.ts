// The tray's script for macOS: an item in the menu bar.
import type { TrayScript } from './tray-helper';

const SCRIPT = `
ObjC.import('Cocoa');
ObjC.import('stdlib');

const RIGHT_MOUSE_UP = 4;
const LEFT_OR_RIGHT_UP = (1 << 2) | (1 << 4);

const environment = $.NSProcessInfo.processInfo.environment;
const { png, isTemplate, tooltip } = JSON.parse(environment.objectForKey('GLIMBRA_TRAY').js);
const input = $.NSFileHandle.fileHandleWithStandardInput;
const output = $.NSFileHandle.fileHandleWithStandardOutput;
const app = $.NSApplication.sharedApplication;
const item = $.NSStatusBar.systemStatusBar.statusItemWithLength(-1);
let menu = $.NSMenu.alloc.init;
let received = '';

function say(line) {
  output.writeData($(line + '\\n').dataUsingEncoding($.NSUTF8StringEncoding));
}

function toMenu(items) {
  const result = $.NSMenu.alloc.init;
  result.autoenablesItems = false;
  for (const { label, number, items: submenu } of items) {
    if (label === '') {
      result.addItem($.NSMenuItem.separatorItem);
      continue;
    }
    const entry = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(label, 'choose:', '');
    entry.target = target;
    entry.enabled = number !== undefined || submenu !== undefined;
    if (number !== undefined) entry.tag = number;
    if (submenu) entry.submenu = toMenu(submenu);
    result.addItem(entry);
  }
  return result;
}

function obey(order) {
  if (order !== 'popup') {
    menu = toMenu(order);
    return;
  }
  // An item that has a menu opens it on every click and reports no clicks, so the menu is set only while it opens.
  item.menu = menu;
  item.button.performClick(null);
  item.menu = null;
}

function receive() {
  const data = input.availableData;
  if (Number(data.length) === 0) $.exit(0);
  const lines = (received + $.NSString.alloc.initWithDataEncoding(data, $.NSASCIIStringEncoding).js).split('\\n');
  received = lines.pop();
  input.waitForDataInBackgroundAndNotify;
  for (const line of lines) obey(JSON.parse(line));
}

ObjC.registerSubclass({
  name: 'TrayTarget',
  methods: {
    'press:': {
      types: ['void', ['id']],
      implementation: () => say(Number(app.currentEvent.type) === RIGHT_MOUSE_UP ? 'right-click' : 'click'),
    },
    'choose:': { types: ['void', ['id']], implementation: (entry) => say(String(entry.tag)) },
    'receive:': { types: ['void', ['id']], implementation: receive },
  },
});
const target = $.TrayTarget.alloc.init;

if (png) {
  const image = $.NSImage.alloc.initWithData($.NSData.alloc.initWithBase64EncodedStringOptions(png, 0));
  image.template = isTemplate;
  item.button.image = image;
} else {
  item.button.title = tooltip;
}
item.button.toolTip = tooltip;
item.button.target = target;
item.button.action = 'press:';
item.button.sendActionOn(LEFT_OR_RIGHT_UP);

const notices = $.NSNotificationCenter.defaultCenter;
notices.addObserverSelectorNameObject(target, 'receive:', 'NSFileHandleDataAvailableNotification', input);
input.waitForDataInBackgroundAndNotify;
app.setActivationPolicy($.NSApplicationActivationPolicyAccessory);
say('ready');
app.run;
`;

export const macosTray: TrayScript = { program: 'osascript', args: ['-l', 'JavaScript', '-e', SCRIPT] };
