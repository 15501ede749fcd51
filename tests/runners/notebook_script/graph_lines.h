// The lines of a script that point into a graph. All throw std::runtime_error when they fail.
#pragma once

#include <span>
#include <string>

#include "tests/driver/program.h"

void PressInGraph(Program& program, int number, std::span<const std::string> places,
                  platform::Modifiers held, bool twice);
void ExpectInk(int number, std::span<const std::string> places);
void SaveGraphPicture(int number, const std::string& path);
