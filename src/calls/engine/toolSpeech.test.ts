import { expect, test } from 'vitest'
import { toolSpeechText } from './toolSpeech.ts'

test.each([
  ['bash', { label: '装依赖' }, '在电脑上执行命令(装依赖)'],
  ['bash', { label: 'npm ci', command: 'npm ci' }, '在电脑上执行命令'],
  [
    'bash',
    { command: 'echo "=== 编译 ===" && make; echo -e \'==== 【步骤1】安装 ====\'' },
    '在电脑上执行命令(【步骤1】安装、编译)',
  ],
  ['web_search', { query: 'weather tomorrow' }, '联网搜索「weather tomorrow」'],
  ['web_search', { query: '我的密码' }, '联网搜索'],
  ['web_fetch', { url: 'https://ann:secret@www.example.org.:8080/a?b' }, '打开网页 www.example.org'],
  ['web_fetch', { url: 'http://192.168.1.20/' }, '打开网页'],
  ['web_fetch', { url: `http://${'.'.repeat(500_000)}x` }, '打开网页'],
  ['read_file', { path: '/srv/notes/计划.md' }, '读文件 计划.md'],
  ['read_file', { path: '/home/ann/' }, '读文件 主目录'],
  ['read_file', { path: 'C:\\Users\\ann' }, '读文件 主目录'],
  ['list_directory', { path: '\\\\nas\\ann' }, '看目录 共享目录'],
  ['list_directory', {}, '看目录'],
  ['phone_act', { action: 'open_app', package: 'org.example.maps' }, '操作手机(打开「org.example.maps」)'],
  ['phone_act', { steps: [1, 2] }, '操作手机(连做 2 步)'],
  ['outbound_call', { calls: [{ callee_name: '海底餐厅' }, {}, {}] }, '打电话「海底餐厅」等 3 家'],
  ['outbound_call', { callee_name: '海底餐厅' }, '打电话「海底餐厅」'],
  ['spawn_agent', {}, '派子任务'],
  ['mcp__files__read_text', {}, '使用工具 read_text'],
  ['constructor', null, '使用工具 constructor'],
])('%s %j', (name, input, phrase) => expect(toolSpeechText(name, input)).toBe(phrase))
