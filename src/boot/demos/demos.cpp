/*
 * Shows developers how a texture atlas fills up, and how a number arrives from another core. In
 * Example, the buttons call the public methods; Create comes first, as the others need its atlas
 * and otherwise change nothing. DisplayUIForDemo2 listens directly at X2MBridge from Awake to
 * OnDestroy, and copies the number of demo 2 into its text.
 */
#include "boot/demos/demos.h"

#include "boot/demos/demo_nodes.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/nodes/bridges.h"

// --- the atlas

void Example::Awake() {
  create->onClick = [this] { Create(); };
  show->onClick = [this] { Show(); };
  apply->onClick = [this] { Apply(); };
  add->onClick = [this] { Add(); };
  showNext->onClick = [this] { ShowNext(); };
  showAll->onClick = [this] { Run(CoroutineShowSources()); };
}

void Example::Create() {
  // Replaces an atlas that exists already, so the filling starts again.
  atlas.emplace(sizeAtlas, sizeAtlas, nameAtlas, method);
  static constexpr const char* methods[] = {"RectBestShortSideFit", "RectBestLongSideFit", "RectBestAreaFit",
                                            "RectBottomLeftRule", "RectContactPointRule"};
  // `method` is the index here, so the names must stand in the order of the enum's values.
  Diagnostic::Log("Create atlas: {0}, method: {1}", nameAtlas, methods[method]);
  Show();
}

bool Example::AtlasIsNull() const {
  if (!atlas) Diagnostic::Log("Atlas is null, first create or load atlas.");
  return !atlas;
}

void Example::Show() {
  if (AtlasIsNull()) return;
  previewAtlas->sprite = DynamicAtlas::SourceInfo{atlas->Name(), atlas->Rect(), atlas->GetTexture()}.GetSprite();
}

void Example::Apply() {
  if (!AtlasIsNull()) atlas->Apply();
}

void Example::Add() {
  if (AtlasIsNull()) return;
  if (atlas->Lenght() >= sources.size()) return Diagnostic::Log("You insert all array resources");
  // The length of the atlas is also the index of the next source: with 3 textures inside, it is
  // sources[3].
  const Texture& source = *sources[atlas->Lenght()];
  const bool inserted = atlas->Insert(source);
  Diagnostic::Log("Sourse {0} {1} - Occupancy {2}", source.path,
                  inserted ? "insert" : "NOT insert (not enough space in atlas)", atlas->Occupancy());
}

void Example::ShowSource(std::size_t index) {
  const DynamicAtlas::SourceInfo source = atlas->Get(index);
  previewSource->sprite = source.GetSprite();
  const auto& [x, y, width, height] = source.Rect;
  Diagnostic::Log("Get sprite: {0}, rect: {1}", source.Name, Format("({0}, {1}, {2}, {3})", x, y, width, height));
}

void Example::ShowNext() {
  if (AtlasIsNull() || atlas->Lenght() == 0) return;
  // With 3 textures, the calls show 0, 1, 2 and then 0 again. This also catches an index that is
  // left from a larger atlas.
  const std::size_t index = indexShowed < atlas->Lenght() ? indexShowed : 0;
  indexShowed = index + 1;
  ShowSource(index);
}

Routine Example::CoroutineShowSources() {
  // Atlas and length are read anew after each pause, because the buttons still work meanwhile:
  // Create can replace the atlas, and Add can extend it.
  for (std::size_t i = 0; atlas && i < atlas->Lenght(); ++i) {
    ShowSource(i);
    co_await Seconds(0.5);
  }
}

// --- the number

void DisplayUIForDemo2::Awake() {
  if (const auto bridge = X2MBridge::Instance())
    bridge->AttachListener(EventId::NumAccumForDemo2, this);
  else
    Diagnostic::Error("DisplayUIForDemo2: X2MBridge is not ready yet");
}

void DisplayUIForDemo2::OnDestroy() {
  // The main core shuts the bridge down in its own OnDestroy, so it may be gone before this text
  // is.
  if (const auto bridge = X2MBridge::Instance()) bridge->DetachListener(EventId::NumAccumForDemo2, this);
}

bool DisplayUIForDemo2::HandleEvent(BaseEvent& inEvent) {
  if (inEvent.EventKey() == EventId::NumAccumForDemo2)
    mDisplayText->text = std::to_string(inEvent.As<LMEvent_NumAccumForDemo2>().mNumberToAccum);
  return eventPassedOn;
}
