#include "ui/framework/windows.h"

#include "platform/failure.h"
#include "ui/framework/window_table.h"

static std::map<std::string, WindowClass, std::less<>> classes;

const WindowClass* Windows::Find(std::string_view control) {
  const auto found = classes.find(control);
  return found == classes.end() ? nullptr : &found->second;
}

// A second client in the same process adds the same windows again.
void Windows::Add(WindowClass window, void (*build)(Node& root)) {
  if (!GamePanelList::HasControl(window.ClassName)) throw Failure("no window has the control " + window.ClassName);
  WindowClass& known = classes.emplace(window.ClassName, window).first->second;
  if (known.UI_Prefab_Path != window.UI_Prefab_Path) throw Failure("two windows are called " + window.ClassName);
  known = window;
  Assets::AddTemplate("Prefab/UI/" + window.UI_Prefab_Path, build);
}

// The panel sits on a child, so that it can be moved and scaled within the window.
Node& Windows::MakeOffset(Node& root) {
  Rectangle& whole = root.Require<Rectangle>();
  whole.anchorMin = {0, 0};
  whole.anchorMax = {1, 1};
  whole.sizeDelta = {0, 0};
  Node& offset = Node::Create("offset", &root);
  offset.Add<Rectangle>();
  return offset;
}
