// Integrate by Parts and by Substitution: the selection is the u of the textbooks.
#pragma once

#include "engine/terms/derivation.h"

void DoIntegrateByPartsCommand();
void DoIntegrateByUSubCommand();

void ReapplyIntegrateByParts(Term conclusion, StepWords words);
void ReapplyIntegrateByUSub(Term conclusion, StepWords words);
