// Holds the current notebook against what a script says of it.
#pragma once

#include <string>
#include <vector>

// Both throw std::runtime_error with the first difference.
void ExpectStatements(const std::vector<std::string>& lines);
void ExpectValue(int statementNumber, double expected, double tolerance);

inline constexpr double kDefaultTolerance = 1e-9;
