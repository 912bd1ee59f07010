#include "lobby/bag/backpack_item.h"

#include <cmath>

#include "config/tables.h"
#include "config/tables/items.h"
#include "core/framework/game_updater.h"
#include "lobby/bag/backpack_module.h"
#include "platform/engine/input.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

void BackPack_Item::Awake() {
  SetSelect(false);
  UseBtn->GetNode().SetActive(false);
  UseBtn->onDown = [this] { isUsePressed = true; };
}

void BackPack_Item::Show(int slot, const PropData* item) {
  backboxId = slot;
  data = item ? std::optional(*item) : std::nullopt;
  shortcutMark->SetActive(IsShortcutSlot());
  filledMark->SetActive(data.has_value());
  canvasGroup->GetNode().SetActive(data.has_value());
  if (!data) return;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(data->IiD);
  if (!dragged) ShowTitle();
  MarlGameViewMgr::SetQualityFrame(Image_Quality.Get(), row ? row->iQuality : 0);
  Icon->sprite = row ? MarlGameViewMgr::GetItemIcon(row->sIcon) : nullptr;
  SetText(*data);
}

bool BackPack_Item::IsShortcutSlot() const { return backboxId < BackPack_Module::shortcutCount; }
void BackPack_Item::ShowTitle() { Title->SetActive(IsInBagWindow() && IsShortcutSlot()); }

// A tool shows how much of it is left, in percent with up to two decimals. Other items show their count.
void BackPack_Item::SetText(const PropData& item) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  const bool isTool = BackPack_Module::IsTool(item.IiD);
  const int newToolsWear = isTool ? ParseInt(Split(row->sDurable, ';')[0]).value_or(0) : 0;  // sDurable: "100;5"
  const bool showsWear = newToolsWear > 0;
  numbertext->fontSize = showsWear ? 15 : 20;
  numbertext->text =
      showsWear ? Format("{0}%", std::round(item.Wear * 1e4 / newToolsWear) / 100) : Format("{0}", item.Numebr);
}

// Isn't called for a press on the button, since the button takes it.
bool BackPack_Item::OnPointerDown(const PointerEvent&) {
  isUsePressed = false;
  return data.has_value();
}

bool BackPack_Item::OnPointerClick(const PointerEvent&) {
  if (!data) return eventPassedOn;
  if (onTap) onTap();
  return eventConsumed;
}

// --- dragging. Only the item's picture follows the finger. The slot stays, and may get another item meanwhile

// Converts pixels to the units of UIRoot, the layer of the dragged picture.
static Vector2 PixelsToUnits(Vector2 pixels) { return pixels * (1 / CGameMgr::Instance().HeightScale); }

bool BackPack_Item::OnBeginDrag(const PointerEvent& event) {
  Node* const root = Node::Find("UIRoot");
  if (!data || !root || isUsePressed) return eventPassedOn;  // a finger that slips on the button still clicks it
  dragged = data;
  wasSelected = masking->GetNode().IsActive();
  SetSelect(false);
  Title->SetActive(false);
  Node& item = canvasGroup->GetNode();
  item.SetParent(root, true);  // true: it stays where it is on the screen
  canvasGroup->blocksRaycasts = false;
  canvasGroup->alpha = 0.5f;
  const Vector3 place = item.local.position;
  offset = Vector2{place.x, place.y} - PixelsToUnits(event.position);
  return eventConsumed;
}

void BackPack_Item::OnDrag(const PointerEvent& event) {
  const Vector2 place = PixelsToUnits(event.position) + offset;
  canvasGroup->GetNode().local.position = {place.x, place.y, 0};
}

// A drag also ends if the slot is hidden or destroyed. Then nothing is dropped.
void BackPack_Item::OnEndDrag(const PointerEvent& event) {
  const auto item = std::exchange(dragged, std::nullopt);
  Node& picture = canvasGroup->GetNode();
  if (!GetNode().StillExists()) return picture.Destroy();  // it is no child of the slot during the drag

  // puts the picture back into its slot
  picture.SetParent(&GetNode());
  picture.local = {};
  canvasGroup->blocksRaycasts = true;
  canvasGroup->alpha = 1;
  SetSelect(wasSelected);
  ShowTitle();
  UseBtn->GetNode().SetActive(false);

  // moves the item to the slot below the finger
  if (!GetNode().IsActiveInScene()) return;
  if (!data || data->IiD != item->IiD || data->UID != item->UID) return;  // the slot has another item by now
  for (const Node* node = event.target.Get(); node; node = node->Parent()) {
    if (const auto* const target = node->Get<BackPack_Item>())
      return BackPack_Module::GetModule().Move(*data, target->backboxId);
  }
}
