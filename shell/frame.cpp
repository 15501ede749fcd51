/*
 * Shows the main frame unless the application is embedded; closing it shuts just the embedded
 * windows while containers are served, and otherwise asks the documents, destroys them and
 * requests quitting.
 */
#include "shell/frame.h"

#include "interchange/embedding/server.h"
#include "platform/windows/window.h"
#include "portable/ui/application.h"
#include "portable/ui/window.h"
#include "shell/app.h"

void CreateMainFrame() {
  gShellCalls.closeFrame = CloseMainFrame;
  if (!gApplication.embedding) oMainFrame().show();
}

bool CloseMainFrame() {
  if (IsServingContainers()) {
    CloseEmbeddedWindows();
    return false;
  }
  if (!oCanCloseDocuments()) return false;
  while (oWindow* document = oFirstDocumentWindow()) document->destroy();
  return RequestQuit(false);
}
