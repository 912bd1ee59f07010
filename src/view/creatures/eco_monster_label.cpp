/*
 * Shows either an animal's name or one of its lines above it. Init() reads the name and three
 * lists of lines from the tables, and SetUI() then shows the name or a random line from the list
 * that fits the occasion. A delayed call named "talk" hides the line again. All lines share that
 * name, so whatever replaces a line must cancel the call first.
 */
#include "view/creatures/eco_monster_label.h"

#include "battle/creatures/eco_monster.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "platform/local_random.h"
#include "view/base_entity_view.h"

std::vector<std::string> EcoMonsterUICtrl::GetDialog(std::string_view cell) {
  std::vector<std::string> lines;
  for (const auto& entry : CellEntries(cell, 2)) {
    if (entry.size() > 2) continue;
    const int dialogID = entry[0];
    // Ids without a row are left out, so the result may be shorter than the cell, or empty.
    if (const auto row = CDTMgr::Instance().DT_NPCDialog.GetItemByID(dialogID)) lines.emplace_back(row->sContent);
  }
  return lines;
}

void EcoMonsterUICtrl::Init(BaseEntityView& view, int creature) {
  objShow = &view;
  transName->GetNode().SetActive(false);
  HideTalk();
  // The label is reused for other animals. Clearing the lists first keeps the lines of the last
  // one from staying when a return below ends Init() early.
  FeedingSucTalks = FeedingFailTalks = WalkingTalks = {};
  const CDTMgr& tables = CDTMgr::Instance();
  const auto character = tables.DT_Character_Char.GetItemByID(creature);
  if (!character) return Diagnostic::Error("[EcoMonsterUICtrl] character配置读取错误  monsterID={0}", creature);
  TxtMonsterName->text = character->sName;
  // The width depends on the text, so the name has to be set before this.
  FitBackground(*transName, TxtMonsterName->PreferredWidth());
  int npcID = 0;  // the row with the animal's lines
  if (!tables.DT_PastureItem.GetIndexByAnimalID(creature, npcID))
    return Diagnostic::Error("[EcoMonsterUICtrl] npc dialog配置读取错误  monsterID={0}", creature);
  const auto npc = tables.DT_NPC.GetItemByID(npcID);
  if (!npc) return;  // this animal never says anything
  FeedingSucTalks = GetDialog(npc->sDialogueSuccess);
  FeedingFailTalks = GetDialog(npc->sDialogueFail);
  WalkingTalks = GetDialog(npc->sDialogue);
}

void EcoMonsterUICtrl::SetUI(int iOprate, bool bShow) {
  using enum PastureAnimalTree::HeadLabel;
  constexpr float answerTime = 1.5f, walkingTime = 3;  // s that a line stays visible
  switch (iOprate) {
    case TamedLine: return ShowRandomTalk(FeedingSucTalks, bShow, answerTime);
    // After this food, the animal isn't tamed yet.
    case FedLine: return ShowRandomTalk(FeedingFailTalks, bShow, answerTime);
    case WalkingLine: return ShowRandomTalk(WalkingTalks, bShow, walkingTime);
    case NameLabel:
      transName->GetNode().SetActive(bShow);
      // Hiding the name leaves a spoken line alone. Showing it ends the line, because the two
      // never share the label.
      if (!bShow) return;
      CancelCalls("talk");
      return HideTalk();
    default: return;
  }
}

void EcoMonsterUICtrl::ShowRandomTalk(const std::vector<std::string>& lines, bool bShow, float duration) {
  if (!bShow) return HideTalk();
  // With nothing to say, the label stays as it is, and a name that is visible isn't hidden.
  if (lines.empty()) return;
  // ShowTalk() sets the text and sizes but doesn't switch the bubble on.
  transTalk->GetNode().SetActive(true);
  ShowTalk(duration, lines[std::size_t(LocalRandom::Next(0, int(lines.size())))]);
}

void EcoMonsterUICtrl::ShowTalk(float duration, const std::string& line) {
  constexpr float maxWidth = 280, margins = 30;
  transName->GetNode().SetActive(false);
  TxtFeedTalk->text = line;

  // A line that is wider than maxWidth is wrapped. The height depends on that.
  Rectangle& textArea = TxtFeedTalk->GetNode().Require<Rectangle>();
  TxtFeedTalk->wraps = false;
  const float width = std::min(TxtFeedTalk->PreferredWidth(), maxWidth);
  TxtFeedTalk->wraps = true;
  textArea.SetSize({width, textArea.Size().y});
  const float height = TxtFeedTalk->PreferredHeight();
  textArea.SetSize({width, height});
  transTalk->GetNode().Require<Rectangle>().SetSize({width + margins, height + margins});
  // Otherwise the call of a 3 s line would cut off a line that began 2 s after it, when that one
  // had been visible for only 1 s.
  CancelCalls("talk");  // of an earlier line
  CallLater("talk", duration, [this] { HideTalk(); });
}
