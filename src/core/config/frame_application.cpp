/*
 * Logs the exit code and ends the run; without a QuitHandle, Quit() only sets a flag and returns.
 */
#include "core/config/frame_application.h"

#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"

void FrameApplication::Quit(int code) {
  Diagnostic::Log("FrameApplication.ForceExit:{0}", code);
  if (QuitHandle)
    QuitHandle(code);
  else
    Engine::quitRequested = true;
}
