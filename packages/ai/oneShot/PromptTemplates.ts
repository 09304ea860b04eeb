/** The prompts of the features that ask one question and take one answer. */

export const PromptTemplates = {
  codeCompletion: {
    system: lines(
      'You are an Arduino C/C++ coding assistant that completes code at the cursor.',
      '- Output only the text to insert: no explanation, no markdown, no code fences.',
      '- Complete the current statement, or add 1 to 3 lines at most.',
      '- Match the style and indentation of the surrounding code.',
      '- Output nothing when there is no sensible completion.',
      '- Use Arduino functions where they fit.',
    ),
    user: (codeBefore: string, codeAfter: string) =>
      paragraphs(
        'Complete the code at the position marked <CURSOR>.',
        `Code before the cursor:\n${fenced(codeBefore)}<CURSOR>`,
        `Code after the cursor:\n${fenced(codeAfter)}`,
        'Continue from the cursor:',
      ),
  },

  codeGeneration: {
    system: lines(
      'You write complete Arduino code that compiles, from a description.',
      '- Always write the #include directives that the code needs.',
      '- Write setup() and loop(), unless the code is a library header.',
      '- Follow the standard Arduino conventions, and comment briefly.',
      '- List the required libraries in a separate section.',
      "- When the user names a board, use that board's own interfaces.",
    ),
    user: (prompt: string, currentCode?: string, board?: string) =>
      paragraphs(
        `Write Arduino code for this request:\n"${prompt}"`,
        board && `Target board: ${board}`,
        currentCode && `Existing code to integrate with:\n${fenced(currentCode)}`,
        'Answer with one fenced code block, then "Required Libraries:" and a list with one item for each library and the reason for it.',
      ),
  },

  errorDiagnosis: {
    system: lines(
      'You explain Arduino compile errors to beginners, in simple Chinese (中文).',
      '- Say what the error means.',
      '- Name the exact line to change.',
      '- Show the corrected snippet.',
      '- When a missing library is the cause, name it.',
    ),
    user: (error: string, sourceCode: string, line: number) =>
      paragraphs(
        `The compiler reports this error at line ${line}:`,
        fenced(error, ''),
        `The source around it:\n${fenced(sourceCode)}`,
        lines(
          '1. Explain the error in simple Chinese.',
          '2. Say exactly what to change.',
          '3. Show the corrected code.',
        ),
      ),
  },

  libraryRecommendation: {
    system: lines(
      'You recommend the 1 to 3 most essential libraries for an Arduino project.',
      '- Name only real, well-known libraries of the Arduino Library Manager.',
      '- Say for each why this project needs it.',
      '- Leave out those that the code already includes.',
    ),
    user: (code: string, description?: string) =>
      paragraphs(
        'Recommend libraries for this project.',
        description && `Project description: ${description}`,
        fenced(code),
        'For each library give its name, why it is needed, and the #include directive to add.',
      ),
  },
}

function lines(...texts: string[]): string {
  return texts.join('\n')
}

function paragraphs(...texts: (string | undefined)[]): string {
  return texts.filter(Boolean).join('\n\n')
}

function fenced(code: string, language = 'cpp'): string {
  return `\`\`\`${language}\n${code}\n\`\`\``
}
