// The window of the item tip. The next press anywhere hides the box, and also reaches whatever is below.
#include <optional>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/equipment.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "lobby/item_tips/item_tips_module.h"
#include "platform/text.h"
#include "shell/app/common_function.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/ui_helpers.h"

namespace {

struct Tip {
  std::string name, text;
  bool hasLineBreaks = false;  // the text has its line breaks. Otherwise it is cut into lines of equal length
};

// Some rows have a text for tips, with line breaks and other escapes such as "\n". If an escape is wrong, the text is
// shown as it stands in the table.
Tip MakeTip(std::string_view name, std::string_view forTips, std::string_view otherwise) {
  if (forTips.empty()) return {std::string(name), std::string(otherwise)};
  try {
    return {std::string(name), Unescape(forTips), true};
  } catch (const Failure&) { return {std::string(name), std::string(forTips), true}; }
}

class ItemTips_Panel : public CPanelBase {
  void OnInitBefore() override { letsPointerThrough = true; }
  void OnInitialize() override {
    mBg->CallBack = [this](Vector2) { Hide(); };
  }
  void OnOpen() override { isHidden = false; }
  void OnFill() override;
  void OnClose() override { mTxtSubDesc->text = ""; }
  void OnControlNotify(const Notification& notification) override;
  void Show(bool shown) {
    mItemBg->GetNode().SetActive(shown);
    mBg->GetNode().SetActive(shown);
  }
  void Hide() {
    isHidden = true;
    Show(false);
  }
  std::optional<Tip> Describe() const;
  void MoveToTarget();

  bool isHidden = false;  // after a press. The window stays open, and can show the next tip
  Child<MaskFiltersUI> mBg{this, "mBg"};
  Child<Rectangle> mItemBg{this, "mItemBg"};
  Child<Text> mTxtName{this, "mItemBg/mTxtName"}, mTxtDesc{this, "mItemBg/mTxtDesc"},
      mTxtSubDesc{this, "mItemBg/mTxtSubDesc"};
};

auto& Data() { return ItemTips_Module::GetModule().GetModuleData(); }

// `bean` and `id` name the record and its id in the error if there is no such row. Id 0 is no error: there was no tip
// yet.
template <class T, class Describe>
std::optional<Tip> DescribeRow(Row<T> row, const char* bean, const char* id, Describe describe) {
  if (row) return describe(*row);
  if (Data().itemID != 0)
    Diagnostic::Error("[ItemTipUICtrl] RefreshUI {0} == null, {1} = {2}", bean, id, Data().itemID);
  return std::nullopt;
}

std::optional<Tip> ItemTips_Panel::Describe() const {
  const auto& tables = CDTMgr::Instance();
  const int id = Data().itemID;
  const auto plain = [](std::string_view name, std::string_view text) {
    return Tip{std::string(name), std::string(text)};
  };
  switch (Data().mType) {
    case ItemTipType::Skill:
      return DescribeRow(tables.DT_Skill_Skill.GetItemByID(id), "mSkillBean", "skillID",
                         [&](const auto& row) { return plain(row.sSkillName, row.sSkillDesc); });
    case ItemTipType::Item:
      return DescribeRow(tables.DT_Item.GetItemByID(id), "mItemBean", "skillID",
                         [](const auto& row) { return MakeTip(row.sName, row.sDescInTip, row.sDec); });
    case ItemTipType::Equip:
      return DescribeRow(tables.DT_Equip.GetItemByID(id), "mEquipBean", "equipID",
                         [](const auto& row) { return MakeTip(row.sName, row.sDescInTip, row.sDesc); });
    case ItemTipType::Char:
      return DescribeRow(tables.DT_Character_Char.GetItemByID(id), "mCharBean", "charID",
                         [&](const auto& row) { return plain(row.sName, row.sHeroIntro); });
    case ItemTipType::Buff:
      return DescribeRow(tables.DT_Buff_Alone.GetItemByID(id), "mBuffBean", "buffID",
                         [&](const auto& row) { return plain(row.sNotes, row.sNotes); });
    case ItemTipType::Skin:
      return DescribeRow(tables.DT_Character_Skin.GetItemByID(id), "mSkinBean", "buffID",
                         [](const auto& row) { return MakeTip(row.sName, row.sDescInTip, row.sSkinIntro); });
    case ItemTipType::Custom: return Tip{Data().customName, Data().customContent};
  }
  return std::nullopt;
}

void ItemTips_Panel::OnFill() {
  constexpr int charactersPerLine = 15;
  if (isHidden) return;
  const auto tip = Describe();
  Show(bool(tip));
  if (!tip) return;
  mTxtName->text = tip->name;
  mTxtDesc->text = tip->hasLineBreaks ? tip->text : CommonFunction::SplitStrToLines(tip->text, charactersPerLine);
  mTxtSubDesc->text = Data().addtionalContent;
  mItemBg->pivot = {0.5f, tip->hasLineBreaks ? 0.25f : 0.5f};
  mItemBg->GetNode().LayOut();
  MoveToTarget();
}

void ItemTips_Panel::MoveToTarget() {
  const Node* const target = Data().mTarget.Get();
  if (!target) return Show(false);  // the icon is gone
  Node& box = mItemBg->GetNode();
  const float mirror = Data().isReverse ? -1 : 1;
  const float width = std::max(mTxtName->PreferredWidth(), mTxtDesc->PreferredWidth());
  const auto* const place = target->Get<Rectangle>();
  const Transform parent = box.Parent()->WorldTransform();  // may be scaled
  const Vector3 offset{mirror * ((width + 60) / 2 - Data().offsetX), (place ? place->Size().y : 0) + Data().offsetY, 0};
  box.SetWorldTransform(parent * Transform{.position = target->WorldTransform().RelativeTo(parent).position + offset});
  box.local.scale = {mirror, 1, 1};  // mirrors the box, and its texts once more, so that they can be read
  for (const auto& child : box.Children()) child->local.scale = {mirror, 1, 1};
  mTxtSubDesc->GetNode().local.position.x = Data().isReverse ? 20 - mItemBg->Size().x : -20;
}

void ItemTips_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_ItemTip::ReOpenUI) isHidden = false;
  if (notification.Name == N::Mode_ItemTip::Close) Hide();
  if (notification.Name == N::Mode_ItemTip::AddCustomStr && notification.Body.Is<std::string>())
    Data().addtionalContent = notification.Body.As<std::string>();
}

}  // namespace

void RegisterItemTips(Windows& windows) {
  using Tips = N::Mode_ItemTip;
  windows.Add<ItemTips_Panel>("ItemTips_Control", "Tips/ItemTip_Panel",
                              {Tips::ReOpenUI, Tips::Close, Tips::AddCustomStr});
}
