/** What the names of cmdlets begin with. */
export const cmdletVerbs = `
  Add Approve Assert Backup Block Build Checkpoint Clear Close Compare Complete Compress Confirm Connect Convert
  ConvertFrom ConvertTo Copy Debug Deny Deploy Disable Disconnect Dismount Edit Enable Enter Exit Expand Export Find
  Format Get Grant Group Hide Import Initialize Install Invoke Join Limit Measure Merge Mount Move New Optimize Out
  Ping Pop Protect Publish Push Receive Redo Register Remove Rename Repair Request Reset Resize Resolve Restart Restore
  Resume Revoke Save Search Select Send Set Show Skip Start Step Stop Submit Suspend Switch Sync Test Trace Unblock Undo
  Uninstall Unlock Unprotect Unpublish Unregister Update Use Wait Watch Write
`

export const shellCommands = `
  adb sudo su ssh ssh-keygen sshpass scp rsync curl wget grep egrep sed awk xargs tail cat echo ls cd rm mv cp del kill
  pkill killall taskkill tasklist chmod chown chgrp mkdir rmdir make brew apt pip pnpm npm npx yarn python python3 git
  git-lfs bash zsh sh cmd powershell pwsh wmic export xattr shutdown reboot systemctl journalctl launchctl crontab nohup
  pidof lsof sleep ping traceroute tracert nslookup dig nmap telnet openssl mysql psql osascript diskutil pmset csrutil
  networksetup fastboot resetprop docker kubectl logcat dumpsys getprop setprop tcpdump iptables ipconfig ifconfig
  netstat netsh robocopy attrib icacls takeown schtasks bcdedit diskpart certutil format unzip tar uninstall pm
`
