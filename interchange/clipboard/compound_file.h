// A storage as the bytes of a compound file, the form in which other programs keep an embedded
// object.
#pragma once

#include <string>

#include "interchange/com/storage.h"

// STG_E_MEDIUMFULL beyond about seven megabytes.
HRESULT WriteCompoundFile(IStorage& storage, std::string& file);
