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
  bool hasLineBreaks = false;  // false: the window cuts the text into lines of equal length
};

// Some rows have a text that was written for tips. It has escapes for its line breaks ("\n") and other characters. If
// an escape is wrong, the player sees the text as it stands in the table.
Tip MakeTip(std::string_view name, std::string_view textForTips, std::string_view otherText) {
  if (textForTips.empty()) return {std::string(name), std::string(otherText)};
  Tip tip{std::string(name), std::string(textForTips), true};
  try {
    tip.text = Unescape(textForTips);
  } catch (const Failure&) {}
  return tip;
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
  void SetVisible(bool isVisible) {
    mItemBg->GetNode().SetActive(isVisible);
    mBg->GetNode().SetActive(isVisible);
  }
  void Hide() {
    isHidden = true;
    SetVisible(false);
  }
  std::optional<Tip> Describe() const;
  void MoveToTarget();

  bool isHidden = false;                      // after a press. The window stays open, and can show the next tip
  Child<MaskFiltersUI> mBg{this, "mBg"};      // covers the screen, and notices each press
  Child<Rectangle> mItemBg{this, "mItemBg"};  // the box
  Child<Text> mTxtName{this, "mItemBg/mTxtName"}, mTxtDesc{this, "mItemBg/mTxtDesc"},
      mTxtSubDesc{this, "mItemBg/mTxtSubDesc"};
};

auto& Data() { return ItemTips_Module::GetModule().GetModuleData(); }

// Returns describe(*row), or nothing if the table has no row with the tip's id. The log then names the missing record
// with `recordName` and `idName`. Some of these names don't fit their table, but the log's texts are kept as they were.
// There is no error for the id 0: it means that no tip was requested yet.
template <class T, class Describe>
std::optional<Tip> DescribeRow(Row<T> row, const char* recordName, const char* idName, Describe describe) {
  if (row) return describe(*row);
  if (Data().itemID != 0)
    Diagnostic::Error("[ItemTipUICtrl] RefreshUI {0} == null, {1} = {2}", recordName, idName, Data().itemID);
  return std::nullopt;
}

constexpr const char* noTextForTips = "";

std::optional<Tip> ItemTips_Panel::Describe() const {
  const auto& tables = CDTMgr::Instance();
  const int id = Data().itemID;
  switch (Data().mType) {
    case ItemTipType::Skill:
      return DescribeRow(tables.DT_Skill_Skill.GetItemByID(id), "mSkillBean", "skillID",
                         [](const auto& row) { return MakeTip(row.sSkillName, noTextForTips, row.sSkillDesc); });
    case ItemTipType::Item:
      return DescribeRow(tables.DT_Item.GetItemByID(id), "mItemBean", "skillID",
                         [](const auto& row) { return MakeTip(row.sName, row.sDescInTip, row.sDec); });
    case ItemTipType::Equip:
      return DescribeRow(tables.DT_Equip.GetItemByID(id), "mEquipBean", "equipID",
                         [](const auto& row) { return MakeTip(row.sName, row.sDescInTip, row.sDesc); });
    case ItemTipType::Char:
      return DescribeRow(tables.DT_Character_Char.GetItemByID(id), "mCharBean", "charID",
                         [](const auto& row) { return MakeTip(row.sName, noTextForTips, row.sHeroIntro); });
    case ItemTipType::Buff:
      return DescribeRow(tables.DT_Buff_Alone.GetItemByID(id), "mBuffBean", "buffID",
                         [](const auto& row) { return MakeTip(row.sNotes, noTextForTips, row.sNotes); });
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
  SetVisible(bool(tip));
  if (!tip) return;
  mTxtName->text = tip->name;
  mTxtDesc->text = tip->hasLineBreaks ? tip->text : CommonFunction::SplitStrToLines(tip->text, charactersPerLine);
  mTxtSubDesc->text = Data().addtionalContent;
  mItemBg->pivot = {0.5f, tip->hasLineBreaks ? 0.25f : 0.5f};  // the box of a text for tips stands higher
  mItemBg->GetNode().LayOut();
  MoveToTarget();
}

void ItemTips_Panel::MoveToTarget() {
  const Node* const target = Data().mTarget.Get();
  if (!target) return SetVisible(false);  // the icon is gone
  constexpr float margins = 60;           // of the box, left and right of its texts
  constexpr float indent = 20;            // of the additional line
  const float direction = Data().isReverse ? -1 : 1;
  Node& box = mItemBg->GetNode();

  // the place beside the icon
  const float boxWidth = std::max(mTxtName->PreferredWidth(), mTxtDesc->PreferredWidth()) + margins;
  const auto* const icon = target->Get<Rectangle>();
  const float iconHeight = icon ? icon->Size().y : 0;
  const Vector3 offset{direction * (boxWidth / 2 - Data().offsetX), iconHeight + Data().offsetY, 0};
  const Transform parent = box.Parent()->WorldTransform();  // may be scaled
  box.SetWorldTransform(parent * Transform{.position = target->WorldTransform().RelativeTo(parent).position + offset});

  // To the left of the icon, the box is mirrored. Its texts are mirrored a second time, so that they can be read.
  box.local.scale = {direction, 1, 1};
  for (const auto& child : box.Children()) child->local.scale = {direction, 1, 1};
  mTxtSubDesc->GetNode().local.position.x = Data().isReverse ? indent - mItemBg->Size().x : -indent;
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
