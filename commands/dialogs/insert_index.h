// Asks how the elements of a matrix are to be numbered.
#pragma once

#include "view/view_calls.h"

bool RunInsertIndexDialog(InsertIndexParams& params);
