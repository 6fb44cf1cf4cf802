/*
 * Supplies English wording for the Chinese descriptions of hosted models. The table maps a whole
 * Chinese description to its English text, and the lookup at the end hands the matching entry to
 * localizedText as a fallback. The match is exact, punctuation included, so a key has to equal the
 * description as the offering holds it. If the wording changes on one side only, nothing fails:
 * the entry stops matching, and readers without a fitting translation see Chinese. The order of
 * the pairs plays no part, but a repeated key would replace the earlier text.
 */
import { localizedText } from './catalogTexts.ts'
import type { ModelOffering } from './offerings.ts'

/** For offerings that come without an English description of their own. */
export const modelDescriptionsEn: ReadonlyMap<string, string> = new Map([
  [
    '适合梳理多步任务、比对方案和撰写长文。',
    'For planning multi-step work, comparing options and writing long-form content.',
  ],
  [
    '适合理解中英文资料、阅读图片和起草方案。',
    'For working with Chinese and English materials, interpreting images and drafting proposals.',
  ],
  [
    '适合扩写中文叙事、理解图文和打磨长篇初稿。',
    'For expanding Chinese narratives, interpreting images and refining long drafts.',
  ],
  [
    '适合分析代码、排查问题和推敲技术方案。',
    'For analyzing code, debugging and evaluating technical approaches.',
  ],
  [
    '适合梳理长文、阅读图文资料和提取关键信息。',
    'For organizing long documents, interpreting images and extracting key information.',
  ],
  [
    '适合解释项目代码、补充测试和逐步排错。',
    'For explaining project code, adding tests and debugging step by step.',
  ],
  [
    '适合中文对话、图文理解和内容创作。',
    'For Chinese conversations, interpreting images and writing content.',
  ],
  [
    '面向代码工作流，可用于理解工程、调整实现和补测试。',
    'For exploring codebases, updating implementations and adding tests.',
  ],
  [
    '适合整理会议记录、概括图文和起草答复。',
    'For organizing meeting notes, summarizing visual material and drafting replies.',
  ],
  [
    '适合代码分析、长文写作和多步任务。',
    'For analyzing code, writing long-form content and working through multi-step tasks.',
  ],
  [
    '适合多步分析、代码审阅和长文整理。',
    'For multi-step analysis, code review and organizing long documents.',
  ],
  [
    '适合中文对话、从图片读信息和批量提取要点。',
    'For Chinese conversations, reading images and extracting key points in batches.',
  ],
  ['适合日常问答、修改代码和整理零散信息。', 'For everyday Q&A, code edits and organizing scattered notes.'],
  [
    '适合整理资料、改写文案和检查代码片段。',
    'For organizing materials, rewriting copy and reviewing code snippets.',
  ],
  [
    '适合多轮问答、编写代码和处理图文资料。',
    'For extended Q&A, writing code and working with text and images.',
  ],
  [
    '适合理解图文、讨论方案和梳理信息。',
    'For interpreting images and text, discussing options and organizing information.',
  ],
  [
    '适合图文问答、技术讨论和文案起草。',
    'For answering questions about images and text, technical discussions and drafting copy.',
  ],
  ['仅限获授权账号使用的内部型号。', 'Internal model available to authorized accounts.'],
  ['适合中文问答、图文理解与资料摘要。', 'For Chinese Q&A, interpreting images and summarizing materials.'],
  [
    '用于体验预览版的图文理解、写作与推理。',
    'Preview model for interpreting images and text, writing and reasoning.',
  ],
  [
    '用于体验预览版的图文分析、问答与任务拆解。',
    'Preview model for analyzing images and text, answering questions and breaking down tasks.',
  ],
  [
    '适合审阅多文件工程、推敲架构和处理复杂需求。',
    'For reviewing multi-file projects, evaluating architecture and working through complex requirements.',
  ],
  ['适合日常开发、代码重构和协作写作。', 'For everyday development, refactoring and collaborative writing.'],
  [
    '适合通读长文、交叉核对多份材料和代码审阅。',
    'For reading long documents, cross-checking sources and reviewing code.',
  ],
  [
    '适合整理信息、实现功能和检查工作结果。',
    'For organizing information, implementing features and checking results.',
  ],
  [
    '适合整理长篇素材、协作写作和理解代码。',
    'For organizing long material, writing collaboratively and understanding code.',
  ],
  [
    '适合短问答、提取字段和日常文本整理。',
    'For quick questions, field extraction and everyday text cleanup.',
  ],
  ['适合多轮写作、材料归纳和代码分析。', 'For iterative writing, summarizing materials and analyzing code.'],
  [
    '适合多轮推理、图文分析和复杂任务拆解。',
    'For reasoning through multiple steps, analyzing images and text, and breaking down complex tasks.',
  ],
  [
    '适合跨文件代码审阅、技术方案分析和材料整合。',
    'For reviewing code across files, evaluating technical plans and synthesizing materials.',
  ],
  [
    '适合代码修改、持续对话和长资料整理。',
    'For editing code, extended conversations and organizing long documents.',
  ],
])

/**
 * The offering's own translations come first, from the full tag down to its shortest form.
 * Languages other than Chinese then get the en translation, next the table's text and last the
 * Chinese one. For en-GB without translations, en-gb and en both miss, and the table's entry is
 * shown. For zh-CN the description itself comes back and the table's text stays unused, as it does
 * for a locale that can't be read. A description that the table lacks yields undefined, which
 * localizedText treats as no fallback.
 */
export const modelDescriptionFor = (
  { description, descriptionTranslations }: ModelOffering,
  locale: string,
): string => localizedText(description, locale, descriptionTranslations, modelDescriptionsEn.get(description))
