// Holds the current notebook against what a script says of it.
#pragma once

#include <string>
#include <vector>

// All throw std::runtime_error with the first difference.
void ExpectStatements(const std::vector<std::string>& lines);
void ExpectValue(int statementNumber, double expected, double tolerance);
// Lower and upper for each axis.
void ExpectBounds(int statementNumber, const std::vector<double>& expected, double tolerance);
// Each is the text of one of the statement's popup buttons.
void ExpectButtons(int statementNumber, const std::vector<std::string>& items);

inline constexpr double kDefaultTolerance = 1e-9;
