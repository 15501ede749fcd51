// The dialogs that ask what an undeclared name means, and what a predefined one is to be called.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "notebook/notebook_calls.h"

// Offers the name's predefined meanings, three at most, and the classes of a user's name. Return
// chooses what is proposed.
std::optional<DeclareAnswer> RunDeclareNameDialog(Term name, std::span<const Predefined> meanings,
                                                  const DeclareAnswer& proposed);

// Both deal in names as they are stored, with the codes of special characters.
enum class IntroduceAnswer { Cancel, Accept, OtherName };
IntroduceAnswer RunMustIntroduceNameDialog(Predefined number, const std::string& proposal);
std::optional<std::string> RunChooseNameDialog(Predefined number, const std::string& proposal);

void InstallNameDialogs();
