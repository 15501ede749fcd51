// For each selected table, a new one below it with its transform; its label is left to be typed.
#pragma once

void DoFourierTransformCommand();
void DoInverseFourierTransformCommand();
