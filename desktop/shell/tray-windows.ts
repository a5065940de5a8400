// The tray's script for Windows: an icon in the notification area.
import { powershell } from './powershell';
import type { TrayScript } from './tray-helper';

const SCRIPT = `
$tray = ConvertFrom-Json $env:GLIMBRA_TRAY
$reader = New-Object System.IO.StreamReader ([Console]::OpenStandardInput())
$icon = New-Object System.Windows.Forms.NotifyIcon
$icon.Text = $tray.tooltip
$icon.Icon = [System.Drawing.SystemIcons]::Application
if ($tray.png) {
  $png = New-Object System.IO.MemoryStream (, [Convert]::FromBase64String($tray.png))
  $icon.Icon = [System.Drawing.Icon]::FromHandle((New-Object System.Drawing.Bitmap $png).GetHicon())
}
$menu = New-Object System.Windows.Forms.ContextMenuStrip
# A menu that is opened by a public method doesn't close when the user clicks elsewhere.
$openMenu = [System.Windows.Forms.NotifyIcon].GetMethod('ShowContextMenu', [Reflection.BindingFlags]'Instance, NonPublic')

function Say($line) {
  [Console]::Out.WriteLine($line)
  [Console]::Out.Flush()
}

function Add-Items($owner, $items) {
  foreach ($item in $items) {
    if ($item.label -eq '') {
      [void]$owner.Add((New-Object System.Windows.Forms.ToolStripSeparator))
      continue
    }
    $entry = New-Object System.Windows.Forms.ToolStripMenuItem ($item.label.Replace('&', '&&'))
    if ($item.items) { Add-Items $entry.DropDownItems $item.items }
    elseif ($null -eq $item.number) { $entry.Enabled = $false }
    else {
      $entry.Tag = $item.number
      $entry.Add_Click({ Say $this.Tag })
    }
    [void]$owner.Add($entry)
  }
}

function Obey($order) {
  if ($order -is [string]) {
    $icon.ContextMenuStrip = $script:menu
    [void]$openMenu.Invoke($icon, $null)
    $icon.ContextMenuStrip = $null
    return
  }
  $script:menu = New-Object System.Windows.Forms.ContextMenuStrip
  Add-Items $script:menu.Items $order
}

$icon.Add_MouseUp({
  if ($_.Button -eq 'Right') { Say 'right-click' }
  if ($_.Button -eq 'Left') { Say 'click' }
})
$script:line = $reader.ReadLineAsync()
$timer = New-Object System.Windows.Forms.Timer -Property @{ Interval = 50 }
$timer.Add_Tick({
  while ($script:line.IsCompleted) {
    if ($null -eq $script:line.Result) {
      $timer.Stop()
      $icon.Dispose()
      [System.Windows.Forms.Application]::Exit()
      return
    }
    Obey (ConvertFrom-Json $script:line.Result)
    $script:line = $reader.ReadLineAsync()
  }
})
$timer.Start()
$icon.Visible = $true
Say 'ready'
[System.Windows.Forms.Application]::Run()
`;

export const windowsTray: TrayScript = powershell(SCRIPT);
