// "Insert Index": asks how the selected elements of a matrix are to be numbered.
#pragma once

void DoInsertIndexCommand();
