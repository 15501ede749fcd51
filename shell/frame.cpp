#include "shell/frame.h"

#include "platform/window.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"
#include "shell/app.h"

void CreateMainFrame() {
  gShellCalls.closeFrame = CloseMainFrame;
  oMainFrame().show();
}

bool CloseMainFrame() {
  if (!oCanCloseDocuments()) return false;
  while (oWindow* document = oFirstDocumentWindow()) document->destroy();
  return RequestQuit(false);
}
