// Integrals 1401 to 1500: later additions.
#include "engine/integrals/blocks.h"

namespace integral_table {

Entry BuildIntegralRulesBlock15(int number) {
  switch (number) {
    case 1401: return {1 / pow(cos(a * x), n), integral(pow(sec(a * x), n))};
    default: return {};
  }
}

}  // namespace integral_table
