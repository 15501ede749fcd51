// Get Info: what each selected item is, and which statements stand behind it.
#pragma once

void DoGetInfoCommand();
