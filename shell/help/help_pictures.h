// The pictures of the help dialogs, the About box and the splash.
#pragma once

void RegisterHelpPictures();
