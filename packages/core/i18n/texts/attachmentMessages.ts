/** What the tools that read the user's pictures and PDFs answer, to the model and the user. */
import type { Texts } from '../lookup.ts'

export const attachmentMessages = {
  'analyzeImage.whichPath': [
    '从消息附带的 [图片: name]（路径: ...）里取 path。',
    'Take it from the mark that the attached picture has in the message.',
  ],
  'analyzeImage.forbidden': [
    '拒绝读取未授权的图片路径：{path}。图片必须来自当前工作区或经文件选择对话框附加（消息里 [图片: name] 对应的路径）。',
    'This picture may not be read: {path}. It must lie in the workspace, or the user must have attached it.',
  ],
  'analyzeImage.notFound': [
    '图片不存在：{path}。请确认消息里的 [图片: name]（路径: ...）对应的路径，或让用户重新附带图片。',
    'The picture does not exist: {path}. Check the path in the message, or ask the user to attach it again.',
  ],
  'analyzeImage.tooLarge': ['图片超过 25MB 上限（{path}）。', 'The picture is larger than 25 MB ({path}).'],
  'analyzeImage.failed': ['识图失败：{error}', 'The picture could not be read: {error}'],
  'selfCheck.mayGoOn': [
    '（本轮视觉自检 {count}/{max}。若问题只是观感/审美细节，**现在就把结果交给用户看**，别继续重渲染。）',
    '(Look {count} of {max} at your own work. If only its looks are in question, **show the user the result now** and do not render it again.)',
  ],
  'selfCheck.last': [
    '（这是本轮**最后一次**视觉自检（{count}/{max}）。除非发现的是"产物坏了/报错了"，否则不要再重渲染 —— 把结论与剩余观感问题一起交给用户。）',
    '(This was the **last** look at your own work in this turn ({count} of {max}). Unless it is broken, do not render it again: show the user the result, and say what could look better.)',
  ],
  'selfCheck.needsPermission': [
    '（本轮不对**你自己产出的图**做视觉自检 —— 这一轮的自检额度（{max} 次）已用完。识图只用于"确认产物是不是坏的/有没有报错"，**不要用它反复追求观感细节**：那会显著变慢并消耗用户积分。请直接把当前结果交给用户看，并说明还差什么、可怎么改；用户若想要你自己看图迭代，会说一声（或在设置里开启「允许 AI 自行识图迭代」）。）',
    '(No more looks at **your own pictures** in this turn (limit: {max}). A look tells whether a picture is broken, **not how to make it prettier**: that is slow and costs the user credits. Show the user the result, and say what is missing and could be changed. Users who want you to go on by yourself will say so, or allow it in Settings.)',
  ],
  'selfCheck.usedUp': [
    '（本轮视觉自检额度（{max} 次）已用完。识图只用于"确认产物是不是坏的/有没有报错"，**不要用它反复追求观感细节**：那会显著变慢并消耗用户积分。请直接把当前结果交给用户看，并说明还差什么、可怎么改；用户若想要你自己看图迭代，会说一声（或在设置里开启「允许 AI 自行识图迭代」）。）',
    '(You have used all {max} looks at your own work in this turn. A look tells whether a picture is broken, **not how to make it prettier**: that is slow and costs the user credits. Show the user the result, and say what is missing and could be changed.)',
  ],

  'readPdf.whichPath': [
    '从消息附带的 [PDF: name]（路径: ...）里取 path。',
    'Take it from the mark that the attached PDF has in the message.',
  ],
  'readPdf.notPdf': [
    '路径不是 PDF 文件：{path}（read_pdf 只接受 .pdf）。',
    'Not a PDF: {path} (read_pdf reads only .pdf).',
  ],
  'readPdf.forbidden': [
    '拒绝读取未授权的 PDF 路径：{path}。PDF 必须来自当前工作区或经文件选择对话框附加（消息里 [PDF: name] 对应的路径）。',
    'This PDF may not be read: {path}. It must lie in the workspace, or the user must have attached it.',
  ],
  'readPdf.notFound': [
    'PDF 不存在：{path}。请确认 [PDF: name]（路径: ...）对应的路径，或让用户重新附带。',
    'The PDF does not exist: {path}. Check the path in the message, or ask the user to attach it again.',
  ],
  'readPdf.tooLarge': ['PDF 超过 50MB 上限（{path}）。', 'The PDF is larger than 50 MB ({path}).'],
  'readPdf.failed': ['PDF 读取失败：{error}', 'The PDF could not be read: {error}'],
  'readPdf.page': ['[第 {page} 页 / 共 {count} 页]', '[Page {page} of {count}]'],
  'readPdf.pictures': [
    '[PDF 前几页的内嵌图片 {count} 张，已提取为文件]\n{list}\n如需查看某张图，用 analyze_image 工具（path=对应路径）。',
    '[{count} picture(s) from the first pages of the PDF, saved as files]\n{list}\nanalyze_image shows one of them (path=its path).',
  ],
  'readPdf.drawnPages': [
    '[以上页面的整页图片，编号即页码]\n{list}\n如需查看某页，用 analyze_image 工具（path=对应路径）。',
    '[These pages as pictures, numbered as the pages]\n{list}\nanalyze_image shows one of them (path=its path).',
  ],
  'readPdf.morePictures': [
    '（可能还有未列出的图。要看某页的图，请再次调用 read_pdf，并用 pages 指定页码）',
    '(There may be more pictures. To see those of a page, call read_pdf with its number as pages)',
  ],
  'readPdf.picture': ['[图片 {number}: {path}]', '[Picture {number}: {path}]'],
  'readPdf.scan': [
    '这是分页识别拼接的多页扫描文档，跨页表格/连续内容可能断裂，请按页理解。',
    'These are scanned pages, read one by one: what goes over a page, such as a table, may be broken.',
  ],
  'readPdf.scannedPage': ['[第 {page} 页 扫描识别] {text}', '[Page {page}, scanned] {text}'],
  'readPdf.failedPage': ['[第 {page} 页 识别失败] {text}', '[Page {page} could not be read] {text}'],
  'readPdf.morePages': [
    '（扫描件共 {count} 页，仅识别到第 {last} 页；如需更多，请再次调用 read_pdf，pages="{next}-{count}"）',
    '({count} scanned page(s), read only up to page {last}. For more, call read_pdf with pages="{next}-{count}")',
  ],
} satisfies Texts
