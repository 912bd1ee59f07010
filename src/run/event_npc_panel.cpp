#include "run/event_npc_panel.h"

#include <algorithm>
#include <optional>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/npc_task/npc_task_module.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "resources/resource_manager.h"
#include "run/game_pause.h"
#include "shell/events/battle.h"
#include "shell/events/rooms.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "ui/widgets/ui_helpers.h"
#include "view/objects/event_npc_module.h"

// --- the effect of a bargain

EventEffectData::EventEffectData(std::string_view effect) {
  const auto parts = Split(effect, '|');
  const auto type = ParseInt(parts[0]);
  mType = type.value_or(0);
  mArg.assign(parts.begin() + 1, parts.end());
  const bool needsNumber = mType == E_SERVER_ITEM_TYPE_SKILL || mType == E_SERVER_ITEM_TYPE_BUFF;
  const bool needsText = mType == E_SERVER_ITEM_TYPE_BASE_ITEM || mType == E_SERVER_ITEM_TYPE_PROP;
  const bool lacksArgument = (needsNumber || needsText) && mArg.empty();
  const bool hasWrongArgument = needsNumber && !mArg.empty() && !ParseInt(mArg[0]);
  if (!type || lacksArgument || hasWrongArgument) throw Failure("no effect of an event: " + std::string(effect));
}

// Tells the player which attribute has changed, and by how much. change: "HPMax + 10", or "MoveSpeed% + 10" for
// percent.
static void ShowAttribute(const std::string& change) {
  const auto words = Split(change, ' ');
  const auto word = [&](std::size_t index) { return index < words.size() ? words[index] : std::string_view(); };
  const std::string_view attribute = word(0), sign = word(1), number = word(2);
  const DataTableMgr& texts = DataTableMgr::Instance();
  std::string name = texts.getCommonAttrTextBySTID(Format("Attr_{0}", attribute));
  if (name.empty() && attribute.find("HPRecover") != attribute.npos) {
    name = texts.getCommonAttrTextBySTID("Attr_HPRecoverFixed");  // the name for all kinds of recovery
  }
  const char* const percent = attribute.find('%') != attribute.npos ? "%" : "";
  FloatTipsManager::Show(CommonText(ECommonText::eText_EquipDetailPropBase),
                         Format("{0}{1}{2}{3}", name, sign, number, percent));
}

void EventEffectData::Apply(TSVector pos) const {
  switch (mType) {
    case E_SERVER_ITEM_TYPE_BASE_ITEM: X2LBridge::Post(MLEvent_RewardItem{.pos = pos, .dropStr = mArg}); break;
    case E_SERVER_ITEM_TYPE_SKILL: {
      const int skill = *ParseInt(mArg[0]);
      X2LBridge::Post(MLEvent_AddSkill{.skillID = skill});
      FloatTipsManager::ShowSkill(skill);
      break;
    }
    case E_SERVER_ITEM_TYPE_BUFF: X2LBridge::Post(MLEvent_AddBuff{.buffID = *ParseInt(mArg[0])}); break;
    case E_SERVER_ITEM_TYPE_PROP:
      X2LBridge::Post(MLEvent_ChangeAttribute{.strAttr = mArg[0]});
      ShowAttribute(mArg[0]);
      break;
    default: break;  // the other types have no effect
  }
}

bool EventEffectData::IsUseless() const {
  return mType == E_SERVER_ITEM_TYPE_SKILL && std::ranges::count(SkillsOfOwnHero(), *ParseInt(mArg[0])) > 0;
}

void UISliderEffectEvent_Panel::SetData(std::vector<std::string> pages, std::function<void()> onChosen) {
  mDatas = std::move(pages);
  this->onChosen = std::move(onChosen);
  mCurDataIdx = 0;
  mTxt->text = mDatas.at(0);
  mBtn->onClick = [this] { OnSelfClick(); };
}

void UISliderEffectEvent_Panel::OnSelfClick() {
  const bool isLastPage = mCurDataIdx + 1 >= mDatas.size();
  if (!isLastPage) {
    ++mCurDataIdx;
    mTxt->text = mDatas[mCurDataIdx];
    return;
  }
  const auto callback = std::exchange(onChosen, {});  // a second press does nothing
  if (callback) callback();
}

// --- the window. It has two ids: one for merchants, one for animals

static const auto& Data() { return GameEventNpc_Module::GetModule().GetModuleData(); }

static std::string WithLineBreaks(std::string_view text) {  // the tables write a line break as "*"
  std::string lines(text);
  std::ranges::replace(lines, '*', '\n');
  return lines;
}

void GameEventNpc_Panel::OnInitialize() {
  _BtnClose->onClick = Close;
  demonPicture = _ImgCent->sprite;
  constexpr int columns = 1;
  UseGridLayout(*_TransCont, columns);
}

void GameEventNpc_Panel::Close() {
  App_Panel::Instance().CloseWindow(Data().panel_OpenType == E_GameEventNpc_OPENTYPE::E_TAnimalTask
                                        ? PanelType::WindowID_GameEventNpcPanel
                                        : PanelType::WindowID_EventNpc);
}

void GameEventNpc_Panel::OnOpen() {
  mEffItem.Clear();
  if (Data().panel_OpenType == E_GameEventNpc_OPENTYPE::E_TAnimalTask)
    InitAnimal();
  else
    InitDemon();
}

// Shows a merchant's bargains. He makes only one, so skills that the hero has already are left out. A bargain whose
// effect can't be read is reported and left out, too.
void GameEventNpc_Panel::InitDemon() {
  _ImgCent->sprite = demonPicture;
  const Row<TEvent_Custom_Demon> demon = Data().NpcCfg;
  _TxtTit2->text = demon ? WithLineBreaks(demon->sDesc) : "";
  if (!demon) return;
  const std::string_view effects[] = {demon->sOpEffects1, demon->sOpEffects2, demon->sOpEffects3, demon->sOpEffects4};
  const auto texts = CDTMgr::SpliteStrToString(demon->sOpTexts, '|');  // an empty cell has no texts
  for (std::size_t i = 0; i < texts.size(); ++i) {
    try {
      std::optional<EventEffectData> effect;  // empty: this choice only ends the bargain
      if (i < std::size(effects) && !effects[i].empty()) effect.emplace(effects[i]);
      if (effect && effect->IsUseless()) continue;
      mEffItem.Add().SetData({texts[i]}, [effect, pos = Data().posEntity, id = Data().EventEntityID] {
        GameEventNpc_Module::GetModule().GetModuleData().bargainedWith = id;
        if (effect) effect->Apply(pos);
        Close();
        X2LBridge::Post(MLEvent_DisableOprate{.nEntityID = id});  // the merchant makes no second bargain
      });
    } catch (...) { ReportFailure("GameEventNpc_Panel"); }
  }
  // The frame grows with the choices.
  constexpr float mInitCornerY = 150.9f, pitch = 95;
  ImgCorner->local.position.y = mInitCornerY - float(std::max(int(mEffItem.size()) - 1, 0)) * pitch;
}

// --- an animal

void GameEventNpc_Panel::InitAnimal() {
  const auto& tour = NPCTask_Module::GetModule().GetModuleData().TumeimeiInfo;
  const int eventID = tour ? tour->iEventID : 0;
  if (const auto task = CDTMgr::Instance().DT_AnimalTask.GetItemByEventID(eventID)) return InitAnimal(*task);
  Diagnostic::Error("[GameEventNpc_Panel] InitAnimalTaskCfg failed  eventID={0}", eventID);
  Run(After(0, Close));  // not yet: ShowWindow() still has to list it as open
}

static std::string Dialog(int id) {
  const auto line = CDTMgr::Instance().DT_NPCDialog.GetItemByID(id);
  return line ? std::string(line->sContent) : "";
}

static constexpr int justLeave = 0;  // an answer that only closes the window

// choice: justLeave, or the number that the server gets, from 1.
static std::function<void()> AnswerAction(int choice) {
  return [choice] {
    if (choice > 0) NPCTask_Module::GetModule().SendDoAnimalEvent(choice);
    App_Panel::Instance().CloseWindow(PanelType::WindowID_GameEventNpcPanel);
  };
}

void GameEventNpc_Panel::InitAnimal(const TAnimalTask& task) {
  Diagnostic::Trace("[小动物事件] npcid= {0}   eventid={1}", task.iNpcID, task.iEventID);  // "event of a small animal"
  _ImgCent->sprite = ResourceManager::Load<Sprite>(Format("Images/Npc/img_animal_{0}", task.iNpcID));
  std::vector<std::string> lines;
  for (const std::string& id : CDTMgr::SpliteStrToString(task.sDialogue, '|'))
    lines.push_back(Dialog(ParseInt(id).value_or(0)));
  constexpr int pagesWithOneAnswer = 0, pageWithAnswers = 1;  // iType
  if (task.iType == pagesWithOneAnswer) {
    _TxtTit2->text = WithLineBreaks(task.sDesc);
    if (!task.sOpEffects1.empty() && !lines.empty()) mEffItem.Add().SetData(lines, AnswerAction(1));
  } else if (task.iType == pageWithAnswers) {
    _TxtTit2->text = lines.empty() ? "" : lines[0];
    const std::string_view effects[] = {task.sOpEffects1, task.sOpEffects2};
    const auto texts = CDTMgr::SpliteStrToString(task.sOpTexts, '|');
    for (std::size_t i = 0; i < texts.size(); ++i) {
      const bool hasEffect = i < std::size(effects) && !effects[i].empty();
      mEffItem.Add().SetData({texts[i]}, AnswerAction(hasEffect ? int(i) + 1 : justLeave));
    }
  }
}
