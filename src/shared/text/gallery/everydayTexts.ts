/** What ordinary people write, with signs that look like marks. Every reader, writer, copy and export says the same. */
export const everydayTexts = [
  '纸箱 60*40*30，单价 3*2*1 元',
  '包装 60cm*40cm*30cm 或 5 米*3 米*2 米',
  '100$/月，1000$/年',
  '单价5$，运费10$，共15$',
  '$5 到 $10',
  '138****8000 和 139****9000',
  '301. 张三\n305. 李四\n310. 王五',
  '3. B\n7. D',
  '\\\\192.168.1.10\\报价',
  '[备注]: 周五前交',
  '张三\n13800138000\n浙江省杭州市\n西湖区文三路 90 号\n3 幢 502 室',
  '点https://example.com/join/88～',
  '打开“https://example.com/form/12”填写',
  '110101198203047821',
  'echo $HOME && cd $PATH',
]
