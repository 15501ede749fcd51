// The developers' test mode. Typing its code word, a setting of the build, gives the function keys
// and the keypad's + - / their actions until the program ends.
#pragma once

// Sees every key before it is typed; answers whether it was an action's.
bool FeedTestModeKey(int keyCode);
