/*
 * Serves the built streaming page through Vite's preview and runs each command-line argument as an
 * expression in a fresh Chromium page, slowed to a quarter of its CPU speed. An expression has to
 * yield frames, a non-empty list of numbers, and finish, a number. The figures go to the console,
 * with SLOW set also by kind of block.
 */
import { chromium } from '/work/main/node_modules/@playwright/test/index.mjs'
import { preview } from '/work/main/node_modules/vite/dist/node/index.js'
const o:any={configFile:false,root:'/work/main/bench/streaming',build:{outDir:'/tmp/prof-out'}}
const server=await preview({...o,preview:{port:0}})
const browser=await chromium.launch({executablePath:'/usr/bin/chromium'})
for (const e of process.argv.slice(2)) {
const page=await browser.newPage({viewport:{width:390,height:844},deviceScaleFactor:2})
await page.goto(server.resolvedUrls!.local[0]+'page.html')
if(process.env.CSS) await page.addStyleTag({content:process.env.CSS})
const c=await page.context().newCDPSession(page)
await c.send('Emulation.setCPUThrottlingRate',{rate:4})
const r:any=await page.evaluate(e)
// toSorted leaves r.frames in running order, which the SLOW part needs. Of 500 values, p95 is the
// one at index 475.
const s=r.frames.toSorted((x:number,y:number)=>x-y); console.log(e,'p50',s[Math.floor(s.length*.5)].toFixed(1),'p95',s[Math.floor(s.length*.95)].toFixed(1),'max',s.at(-1).toFixed(1),'finish',r.finish.toFixed(0))
if(process.env.SLOW){ const {longReply}=await import('/work/main/bench/streaming/longReply.ts'); const {BlockSplitter}=await import('/work/main/src/agent/render/markdown/BlockSplitter.ts'); const t=longReply(50000); const sp=new BlockSplitter(); const kinds=new Map<string,number[]>()
 // Frame i is set against the first (i+1)/500 of the text, so frame 249 counts for the block that
 // ends the first half.
 r.frames.forEach((f:number,i:number)=>{ const tail=sp.split(t.slice(0,t.length*(i+1)/500)).at(-1)!.at(-1)!; const k=/^\x60/.test(tail)?'code':/^\|/.test(tail)?'table':/^\$/.test(tail)?'math':/\$/.test(tail)?'inlinemath':/^\d/.test(tail)?'list':/^#/.test(tail)?'head':'prose'; (kinds.get(k)??kinds.set(k,[]).get(k)!).push(f)})
 for(const [k,l] of kinds) console.log(' ',k,l.length,'avg',(l.reduce((a,b)=>a+b)/l.length).toFixed(1),'>34:',l.filter(x=>x>34).length,'max',Math.max(...l).toFixed(0)) }
await page.close() }
await browser.close(); await server.close(); process.exit(0)
