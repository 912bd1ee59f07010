#include "lobby/ranch/animal_views.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/town.h"
#include "core/framework/resource_mgr.h"
#include "core/time/time_util.h"
#include "lobby/ranch/rangeland_module.h"
#include "platform/engine/engine.h"
#include "platform/local_random.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "shell/app/sound_mgr.h"
#include "view/hud/hp_slider.h"
#include "view/hud/object_label.h"
#include "view/marl_game_view_mgr.h"
#include "view/model_mask.h"

static constexpr const char *animalPath = "Prefab/UI/Rangeland/RangelandAnimal",
                            *labelPath = "Prefab/UI/Rangeland/RangelandAnimalState",
                            *droppingPath = "Prefab/UI/Rangeland/BianBian";

// Takes the animal's part of a cell with one for each stage, such as the names "小鸡;半大鸡;母鸡".
static std::string EntryForStage(std::string_view cell, const TAnimalSlot& animal) {
  const auto ages = Split(cell, ';');
  const auto age = std::size_t(animal.iAnimalStatus);
  return age < ages.size() ? std::string(ages[age]) : "";
}

// --- the label over an animal

void RL_Lobby_AnimalState::SetTarget(Node& animal) {
  Target = &animal;
  FeedState->SetActive(false);
  SetIsNearestAnimal(false);
}

void RL_Lobby_AnimalState::UpdateSelfWithAnimalSlotData(const TAnimalSlot& animal, const TPastureItem& row) {
  Txt_AnimalName->text = EntryForStage(row.sName, animal);
  for (int i = 0; i < 3; ++i) kinds[i]->SetActive(i == row.iType);
  const std::string how = EntryForStage(row.sDes, animal);
  const bool isGrown = animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN;
  if (animal.bIsAte && !isGrown) {
    return timeLeft->CountDownTo(Rangeland_Module::GetModule().NextStageTime(animal),
                                 [how](int seconds) { return how + " " + TimeUtil::ConvertSecsToTime(seconds); });
  }
  timeLeft->Stop();
  Txt_AnimalState->text = isGrown ? how : how + "<color=#ff0000>(饥饿中)</color>";
}

void RL_Lobby_AnimalState::SetIsNearestAnimal(bool nearest) {
  IsNearestAnimal = nearest;
  ShowNormalState();
}

void RL_Lobby_AnimalState::ShowNormalState() {
  NormalState->SetActive(IsNearestAnimal);
  GetNode().SetActive(IsNearestAnimal || FeedState->IsActive());  // without content, it needs no updates
}

void RL_Lobby_AnimalState::ShowFeedState(bool likes) {
  NormalState->SetActive(false);
  FeedState->SetActive(true);
  EnjoyIt->SetActive(likes);
  NotEnjoy->SetActive(!likes);
  GetNode().SetActive(true);
  CancelCalls("reaction");
  CallLater("reaction", 3, [this] {  // after 3 s
    FeedState->SetActive(false);
    ShowNormalState();
  });
}

void RL_Lobby_AnimalState::LateUpdate() {
  if (Target) PlaceOnScreen(GetNode(), Target->WorldTransform().position + Vector3{0, 4.5f, 0});
}

// --- an animal

Row<TPastureItem> RL_Lobby_Animal::GetRow() const {
  return CDTMgr::Instance().DT_PastureItem.GetItemByID(mAnimaliSlotData->iAnimalID);
}
bool RL_Lobby_Animal::IsGrown() const { return mAnimaliSlotData->iAnimalStatus == EN_ANIMAL_STATUS_GROWN; }

void RL_Lobby_Animal::InitSelfWithSlotData(const Ref<TAnimalSlot>& animal) {
  if (const Node* const original = ResourceMgr::LoadGameObj(labelPath)) {
    AnimalState =
        &MarlGameViewMgr::CloneToParent<RL_Lobby_AnimalState>(*original, *MarlGameViewMgr::Get().UIRoot_Common());
    AnimalState->SetTarget(GetNode());
  }
  UpdateSelf(animal);
  NormalRandMove();
}

void RL_Lobby_Animal::UpdateSelf(const Ref<TAnimalSlot>& animal) {
  const auto before = std::exchange(mAnimaliSlotData, animal);
  if (!before || before->iAnimalID != animal->iAnimalID || before->iAnimalStatus != animal->iAnimalStatus) BindModel();
  if (const auto row = GetRow(); row && AnimalState) AnimalState->UpdateSelfWithAnimalSlotData(*animal, *row);
}

static bool IsIdleClip(std::string_view clip) {
  const std::string name = LowerCase(clip);
  return name.find("run") == name.npos && name.find("dead") == name.npos && name.find("hit") == name.npos;
}

void RL_Lobby_Animal::BindModel() {
  if (model) model->Destroy();
  animation = {};
  m_AniNames.clear();
  const auto row = GetRow();
  if (!row) return Diagnostic::Error("PastureItem ID = {0}的数据无法找到", mAnimaliSlotData->iAnimalID);
  const std::string figure = EntryForStage(row->sMonsterID, *mAnimaliSlotData);
  const auto character = CDTMgr::Instance().DT_Character_Char.GetItemByID(ParseInt(figure).value_or(0));
  if (!character) return Diagnostic::Error("Character ID = {0}的数据无法找到", figure);
  const std::string path(character->sModelID);
  const Node* const original = Assets::FindTemplate(path);
  if (!original) return Diagnostic::Error("[RL_Lobby_Animal]无法加载到模型资源:{0}", path);
  Node& made = original->Clone(&GetNode());
  const float scale = ParseFloat(character->sBodyScale).value_or(1);
  made.local = {.scale = {scale, scale, scale}};
  model = &made;
  if (!made.Get<ModelMask>()) return Diagnostic::Error("[RL_Lobby_Animal] Mask == null");
  const auto players = made.GetAllBelow<ClipPlayer>();
  if (players.empty()) return Diagnostic::Error("[RL_Lobby_Animal] Animation == null");
  animation = players[0];
  for (const std::string& name : animation->ClipNames()) {
    if (IsIdleClip(name)) m_AniNames.push_back(name);
  }
  PlayClip(isNearest ? "Idle" : "Run");
}

void RL_Lobby_Animal::PlayClip(const std::string& name) {
  if (animation) animation->Play(name);
}

void RL_Lobby_Animal::NormalRandMove() {
  constexpr float speed = 0.5f;
  StartMovePos = GetNode().local.position;
  EndMovePos = Rangeland_Module::GetRandomPosInRangland();
  HaveMoveTime = 0;
  NeedMoveTime = (EndMovePos - StartMovePos).Length() / speed;
  GetNode().local.rotation = Quaternion::Facing(EndMovePos - StartMovePos);
  PlayClip("Run");
  state = E_Moving;
}

void RL_Lobby_Animal::NormalRandPlay() {
  HaveMoveTime = NeedMoveTime = 0;
  if (!m_AniNames.empty()) {
    const std::string& name = m_AniNames[std::size_t(LocalRandom::Next(0, int(m_AniNames.size())))];
    NeedMoveTime = animation->Find(name)->Length();
    PlayClip(name);
  }
  state = E_Play;
}

void RL_Lobby_Animal::Update() {
  if (isNearest || state == E_Waiting) return;
  HaveMoveTime += Time::Delta();
  if (HaveMoveTime >= NeedMoveTime) return state == E_Moving ? NormalRandPlay() : NormalRandMove();
  if (state == E_Moving) {
    GetNode().local.position = StartMovePos.Lerp(EndMovePos, float(HaveMoveTime / NeedMoveTime));
  }
}

void RL_Lobby_Animal::SetIsNearestAnimal(bool nearest) {
  isNearest = nearest;
  PlayClip(nearest ? "Idle" : "Run");
  if (const auto row = GetRow(); row && nearest) CSoundMgr::Instance().MPlaySound(row->iNearSoundId);
  if (AnimalState) AnimalState->SetIsNearestAnimal(nearest);
}

void RL_Lobby_Animal::Feed(int item, int cell) {
  const auto likes = Rangeland_Module::GetModule().Feed(*mAnimaliSlotData, item, cell);
  if (likes && AnimalState) AnimalState->ShowFeedState(*likes);
}

void RL_Lobby_Animal::OnDisable() {
  if (AnimalState) AnimalState->GetNode().SetActive(false);
}
void RL_Lobby_Animal::OnDestroy() {
  if (AnimalState) AnimalState->GetNode().Destroy();
}

// --- the herd

static Node* SpawnOnRanch(const char* path, std::string name, Node& ranch) {
  const Node* const original = ResourceMgr::LoadGameObj(path);
  if (!original) return nullptr;
  Node& made = original->Clone(&ranch);
  made.name = std::move(name);
  made.local = {.position = Rangeland_Module::GetRandomPosInRangland()};
  return &made;
}

RL_Lobby_Animal* RanchHerd::Find(int slot) const {
  const auto found =
      std::ranges::find_if(animals, [slot](const auto& animal) { return animal && animal->Slot().iSlotID == slot; });
  return found == animals.end() ? nullptr : found->Get();
}

void RanchHerd::AddAnimal(const Ref<TAnimalSlot>& animal, Node& ranch) {
  if (RL_Lobby_Animal* const known = Find(animal->iSlotID)) return known->UpdateSelf(animal);
  Node* const made = SpawnOnRanch(animalPath, Format("Animal_{0}_{1}", animal->iAnimalID, animal->iSlotID), ranch);
  if (!made) return;
  animals.push_back(made->Get<RL_Lobby_Animal>());
  animals.back()->InitSelfWithSlotData(animal);
}

void RanchHerd::UpdateAllAnimals(Node& ranch) {
  Rangeland_Module& module = Rangeland_Module::GetModule();
  std::erase_if(animals, [&](const Weak<RL_Lobby_Animal>& animal) {
    if (animal && module.GetAnimalSlotBySlotID(animal->Slot().iSlotID)) return false;
    if (animal) animal->DestroySelf();
    return true;
  });
  for (const auto& animal : module.GetModuleData().vAnimal) AddAnimal(animal, ranch);
}

void RanchHerd::UpdateAnimal(const Ref<TAnimalSlot>& animal) {
  if (RL_Lobby_Animal* const known = Find(animal->iSlotID)) known->UpdateSelf(animal);
}

void RanchHerd::UpdateAllShit(Node& ranch) {
  constexpr int most = 30;
  const int count = std::clamp(Rangeland_Module::GetModule().GetModuleData().usShitNum, 0, most);
  for (; int(droppings.size()) > count; droppings.pop_back()) {  // for example, if the reply to a pick-up was lost
    if (droppings.back()) droppings.back()->Destroy();
  }
  while (int(droppings.size()) < count) {
    droppings.push_back(SpawnOnRanch(droppingPath, Format("BianBian_{0}", droppings.size()), ranch));
  }
}

void RanchHerd::ShowOrHideSelf(bool shown) {
  for (const auto& animal : animals) {
    if (animal) animal->GetNode().SetActive(shown);
  }
  for (const auto& dropping : droppings) {
    if (dropping) dropping->SetActive(shown);
  }
}

void RanchHerd::DestroyAll() {
  for (const auto& animal : std::exchange(animals, {})) {
    if (animal) animal->DestroySelf();
  }
  for (const auto& dropping : std::exchange(droppings, {})) {
    if (dropping) dropping->Destroy();
  }
}

void RegisterRanchTemplates() {
  Assets::AddTemplate<RL_Lobby_Animal>(animalPath);
  Assets::AddTemplate(droppingPath, [](Node&) {});
  RegisterWidget<RL_Lobby_AnimalState>(labelPath);
}
