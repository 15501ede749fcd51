// The Taylor Series command and its question.
#pragma once

// Asks for variable, point and order until they will do.
void DoTaylorCommand();
