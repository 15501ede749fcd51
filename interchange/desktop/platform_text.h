// Says in a line on which system the program runs, for the crash page.
#pragma once

#include <string>

struct SystemVersion {
  enum class Family { Unix, Win32s, Windows9x, WindowsNt };
  enum class Processor { Other, Itanium, X64 };
  struct Suite {
    enum : int { Enterprise = 2, Datacenter = 0x80, Personal = 0x200, Web = 0x400 };
  };

  Family family = Family::Unix;

  std::string osRelease;  // the text of the file of that name
  std::string kernel;

  int major = 0, minor = 0, build = 0;
  std::string servicePack;
  int servicePackMajor = 0, servicePackMinor = 0;
  bool isWorkstation = false;
  int suites = 0;
  Processor processor = Processor::Other;
  // Old systems have no suites, and keep these two in their registry.
  std::string productType;
  bool hasServicePack6a = false;
};

SystemVersion ThisSystemVersion();
std::string DescribePlatform(const SystemVersion& version);
