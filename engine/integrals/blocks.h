// The table of integrals, in blocks of a hundred numbers. Of the entries that fit an integrand, the
// one with the lowest number answers. The terms of an entry are new, and the caller's.
#pragma once

#include "engine/integrals/notation.h"

namespace integral_table {

inline constexpr int kBlockSize = 100;

Entry BuildIntegralRulesBlock1(int number);
Entry BuildIntegralRulesBlock2(int number);
Entry BuildIntegralRulesBlock3(int number);
Entry BuildIntegralRulesBlock4(int number);
Entry BuildIntegralRulesBlock5(int number);
Entry BuildIntegralRulesBlock6(int number);
Entry BuildIntegralRulesBlock7(int number);
Entry BuildIntegralRulesBlock8(int number);
Entry BuildIntegralRulesBlock9(int number);
Entry BuildIntegralRulesBlock10(int number);
Entry BuildIntegralRulesBlock11(int number);
Entry BuildIntegralRulesBlock12(int number);
Entry BuildIntegralRulesBlock13(int number);
Entry BuildIntegralRulesBlock14(int number);

}  // namespace integral_table
