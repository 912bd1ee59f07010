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
  for (const auto& line : CellEntries(cell, 2)) {
    if (line.size() > 2) continue;
    if (const auto row = CDTMgr::Instance().DT_NPCDialog.GetItemByID(line[0])) lines.emplace_back(row->sContent);
  }
  return lines;
}

void EcoMonsterUICtrl::Init(BaseEntityView& view, int creature) {
  objShow = &view;
  transName->GetNode().SetActive(false);
  HideTalk();
  FeedingSucTalks = FeedingFailTalks = WalkingTalks = {};
  const CDTMgr& tables = CDTMgr::Instance();
  const auto character = tables.DT_Character_Char.GetItemByID(creature);
  if (!character) return Diagnostic::Error("[EcoMonsterUICtrl] character配置读取错误  monsterID={0}", creature);
  TxtMonsterName->text = character->sName;
  FitBackground(*transName, TxtMonsterName->PreferredWidth());
  int animal = 0;
  if (!tables.DT_PastureItem.GetIndexByAnimalID(creature, animal))
    return Diagnostic::Error("[EcoMonsterUICtrl] npc dialog配置读取错误  monsterID={0}", creature);
  const auto talker = tables.DT_NPC.GetItemByID(animal);
  if (!talker) return;  // this animal never says anything
  FeedingSucTalks = GetDialog(talker->sDialogueSuccess);
  FeedingFailTalks = GetDialog(talker->sDialogueFail);
  WalkingTalks = GetDialog(talker->sDialogue);
}

void EcoMonsterUICtrl::SetUI(int iOprate, bool bShow) {
  using enum AIBehaviorTree_EcoMonster::HeadLabel;
  switch (iOprate) {
    case TamedLine: return ShowRandomTalk(FeedingSucTalks, bShow, 1.5f);
    case FedLine: return ShowRandomTalk(FeedingFailTalks, bShow, 1.5f);
    case WalkingLine: return ShowRandomTalk(WalkingTalks, bShow, 3);
    case NameLabel:
      transName->GetNode().SetActive(bShow);
      if (!bShow) return;
      CancelCalls("talk");
      return HideTalk();
    default: return;
  }
}

void EcoMonsterUICtrl::ShowRandomTalk(const std::vector<std::string>& lines, bool bShow, float duration) {
  if (!bShow) return HideTalk();
  if (lines.empty()) return;
  transTalk->GetNode().SetActive(true);
  ShowTalk(duration, lines[std::size_t(LocalRandom::Next(0, int(lines.size())))]);
}

void EcoMonsterUICtrl::ShowTalk(float duration, const std::string& line) {
  constexpr float longest = 280, margins = 30;  // longer lines are wrapped
  transName->GetNode().SetActive(false);
  TxtFeedTalk->text = line;
  Rectangle& place = TxtFeedTalk->GetNode().Require<Rectangle>();
  TxtFeedTalk->wraps = false;
  const float width = std::min(TxtFeedTalk->PreferredWidth(), longest);
  TxtFeedTalk->wraps = true;
  place.SetSize({width, place.Size().y});
  const float height = TxtFeedTalk->PreferredHeight();
  place.SetSize({width, height});
  transTalk->GetNode().Require<Rectangle>().SetSize({width + margins, height + margins});
  CallLater("talk", duration, [this] { HideTalk(); });
}
