/*
 * Turns a SystemVersion into a line of text for a person to read. ThisSystemVersion fills one in
 * for the running system, with the family left at Unix, and DescribePlatform picks the wording by
 * family. For Windows NT the line is joined from three parts, name, product and build, each of
 * which brings its own trailing space or line end. Versions that match no case yield an empty part
 * rather than an error.
 */
#include "interchange/desktop/platform_text.h"

#include <sys/utsname.h>

#include <fstream>
#include <iomanip>
#include <sstream>

#include "portable/ui/file_kinds.h"

namespace {

using enum SystemVersion::Processor;
using Suite = SystemVersion::Suite;
using std::to_string;

bool Is(const SystemVersion& version, int major, int minor) {
  return version.major == major && version.minor == minor;
}

std::string DescribeUnix(const SystemVersion& version) {
  constexpr std::string_view kKey = "\nPRETTY_NAME=";
  // The added line end lets the key match on the first line too, while a longer key that merely
  // ends in the same letters does not match.
  const std::string lines = '\n' + version.osRelease;
  std::string name;
  if (const auto at = lines.find(kKey); at != lines.npos) {
    std::istringstream value(lines.substr(at + kKey.size()));
    // Reads a value in quotes with its escapes undone, or a bare one up to the first space.
    value >> std::quoted(name);
  }
  return (name.empty() ? "" : name + ", ") + version.kernel + '\n';
}

std::string Describe9x(const SystemVersion& version) {
  // The letter is the second character, after a space: " B" gives 'B'. A shorter text counts as no
  // edition.
  const char edition = version.servicePack.size() > 1 ? version.servicePack[1] : ' ';
  if (Is(version, 4, 0))
    return std::string("Microsoft Windows 95 ") + (edition == 'C' || edition == 'B' ? "OSR2 " : "");
  if (Is(version, 4, 10))
    return std::string("Microsoft Windows 98 ") + (edition == 'A' || edition == 'B' ? "SE " : "");
  return Is(version, 4, 90) ? "Microsoft Windows Millennium Edition\n" : "";
}

std::string NtName(const SystemVersion& version) {
  if (Is(version, 6, 0))
    return version.isWorkstation ? "Microsoft Windows Vista " : "Windows Server \"Longhorn\" ";
  if (Is(version, 5, 2))
    return version.isWorkstation && version.processor == X64
               ? "Microsoft Windows XP Professional x64 Edition "
               : "Microsoft Windows Server 2003, ";
  if (Is(version, 5, 1)) return "Microsoft Windows XP ";
  if (Is(version, 5, 0)) return "Microsoft Windows 2000 ";
  return version.major <= 4 ? "Microsoft Windows NT " : "";
}

std::string OldNtProduct(const SystemVersion& version) {
  std::string product;
  for (const auto& [type, name] : {std::pair{"WINNT", "Workstation "},
                                   {"LANMANNT", "Server "},
                                   {"SERVERNT", "Advanced Server "}})
    if (oSameTextNoCase(version.productType, type)) product = name;
  // A type that is not in the list leaves the product empty, so that just the version appears.
  // LANMANNT with 4.0 gives "Server 4.0 ".
  return product + to_string(version.major) + '.' + to_string(version.minor) + ' ';
}

std::string ServerProduct(const SystemVersion& version) {
  const bool datacenter = version.suites & Suite::Datacenter;
  const bool enterprise = version.suites & Suite::Enterprise;
  if (Is(version, 5, 0))
    return datacenter ? "Datacenter Server " : enterprise ? "Advanced Server " : "Server ";
  if (!Is(version, 5, 2)) return enterprise ? "Server 4.0, Enterprise Edition " : "Server 4.0 ";

  const std::string edition = datacenter ? "Datacenter" : enterprise ? "Enterprise" : "Standard";
  if (version.processor == Itanium)
    return datacenter || enterprise ? edition + " Edition for Itanium-based Systems" : "";
  if (version.processor == X64) return edition + " x64 Edition ";
  // Compared as a whole and not as a bit: Web together with another suite is named by the edition
  // instead.
  return version.suites == Suite::Web ? "Web Edition " : edition + " Edition ";
}

std::string NtProduct(const SystemVersion& version) {
  // The order matters: a product type, when there is one, decides before the workstation flag and
  // the suites are looked at.
  if (!version.productType.empty()) return OldNtProduct(version);
  if (!version.isWorkstation) return ServerProduct(version);
  if (version.major == 4) return "Workstation 4.0 ";
  return version.suites & Suite::Personal ? "Home Edition " : "Professional ";
}

std::string NtBuild(const SystemVersion& version) {
  // Just the low 16 bits hold the build number: 0x10A28 gives 2600.
  const std::string build = to_string(version.build & 0xFFFF) + ")\n";
  // Both releases carry the same service pack text, so the separate flag has to tell them apart.
  if (version.major == 4 && oSameTextNoCase(version.servicePack, "Service Pack 6"))
    return (version.hasServicePack6a ? "Service Pack 6a" : version.servicePack) + " (Build " +
           build;
  // Service pack 2.0 of build 2600 reads "Service Pack 2 (Build 2.0-2600)".
  return version.servicePack + " (Build " + to_string(version.servicePackMajor) + '.' +
         to_string(version.servicePackMinor) + '-' + build;
}

}  // namespace

SystemVersion ThisSystemVersion() {
  SystemVersion version;
  std::ifstream release("/etc/os-release");
  // A text file holds no zero character, so this reads all of it at once. If it is missing,
  // osRelease stays empty and DescribeUnix names the kernel alone.
  std::getline(release, version.osRelease, '\0');
  if (utsname names; uname(&names) == 0)
    version.kernel = std::string(names.sysname) + ' ' + names.release + ' ' + names.machine;
  return version;
}

std::string DescribePlatform(const SystemVersion& version) {
  using enum SystemVersion::Family;
  switch (version.family) {
    case Win32s: return "Microsoft Win32s\n";
    case Windows9x: return Describe9x(version);
    case WindowsNt: return NtName(version) + NtProduct(version) + NtBuild(version);
    default: return DescribeUnix(version);
  }
}
