// Prepares PowerShell scripts that open windows. They get data in environment variables, never as code.

const PREAMBLE = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
[System.Windows.Forms.Application]::EnableVisualStyles()
# Windows also hides the first window of a process whose console is hidden, so show an invisible window first.
$first = New-Object System.Windows.Forms.Form -Property @{ Opacity = 0 }
$first.Show()
$first.Close()
`;

/** Start the program with `windowsHide`, or Windows opens a console beside the script's windows. */
export function powershell(script: string): { readonly program: string; readonly args: readonly string[] } {
  const encoded = Buffer.from(PREAMBLE + script, 'utf16le').toString('base64');
  return { program: 'powershell.exe', args: ['-NoProfile', '-NonInteractive', '-STA', '-EncodedCommand', encoded] };
}
