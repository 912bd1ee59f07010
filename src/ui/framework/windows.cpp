#include "ui/framework/windows.h"

#include "platform/failure.h"
#include "ui/framework/window_table.h"

static std::map<std::string, WindowClass, std::less<>> classes;  // by the names of their controls

const WindowClass* Windows::Find(std::string_view control) {
  const auto found = classes.find(control);
  return found == classes.end() ? nullptr : &found->second;
}

// A second client in the same process adds the same windows again.
void Windows::Add(WindowClass window, void (*build)(Node& root)) {
  if (!GamePanelList::HasControl(window.ClassName)) throw Failure("no window has the control " + window.ClassName);
  WindowClass& stored = classes.emplace(window.ClassName, window).first->second;
  if (stored.UI_Prefab_Path != window.UI_Prefab_Path) throw Failure("two windows are called " + window.ClassName);
  stored = window;
  Assets::AddTemplate("Prefab/UI/" + window.UI_Prefab_Path, build);
}

// The panel sits on a child, so that it can be moved and scaled within the window.
Node& Windows::MakeOffset(Node& root) {
  Rectangle& wholeScreen = root.Require<Rectangle>();
  wholeScreen.anchorMin = {0, 0};
  wholeScreen.anchorMax = {1, 1};
  wholeScreen.sizeDelta = {0, 0};
  Node& offset = Node::Create("offset", &root);
  offset.Add<Rectangle>();
  return offset;
}
