// A notebook as a regression test. A comment "#Expand" names the command and "@Polar" the graph to
// make of each following assumption; "(" and ")" switch Auto Simplify off and on. Statements hidden
// under the assumption say what to select, and the next visible one is the stored result.
#pragma once

// Raises at the first result that differs from the stored one, and leaves both in the notebook.
void RunNotebookTest();
