/*
 * Keeps the views on the ranch in step with the data of Rangeland_Module, and moves them.
 * RanchHerd matches animals to data by slot id, and droppings by their number alone. An animal
 * alternates between a walk to a random place and an idle clip, and stops while the hero is at it.
 * InitSelfWithSlotData has to come first, since other methods read slotData without a check. The
 * label hangs below the common UI root instead of the animal, which therefore hides and destroys
 * it itself.
 */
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

// A cell has an entry for each stage of an animal's growth, such as the names "小鸡;半大鸡;母鸡" (chick, young hen,
// hen). Returns the entry for this animal's stage.
static std::string EntryForStage(std::string_view cell, const TAnimalSlot& animal) {
  const auto entries = Split(cell, ';');
  // For "小鸡;半大鸡;母鸡", status 1 gives "半大鸡" and status 3 gives an empty text. A negative status
  // turns into a huge number here, and so gives an empty text, too.
  const auto stage = std::size_t(animal.iAnimalStatus);
  return stage < entries.size() ? std::string(entries[stage]) : "";
}

// --- the label over an animal

void RL_Lobby_AnimalState::SetTarget(Node& animal) {
  Target = &animal;
  // Has to come before SetIsNearestAnimal, which leaves the whole label visible while FeedState is
  // active.
  FeedState->SetActive(false);
  SetIsNearestAnimal(false);
}

void RL_Lobby_AnimalState::UpdateSelfWithAnimalSlotData(const TAnimalSlot& animal, const TPastureItem& row) {
  Txt_AnimalName->text = EntryForStage(row.sName, animal);
  // A type outside 0 to 2 hides all three icons.
  for (int type = 0; type < 3; ++type) typeIcons[type]->SetActive(type == row.iType);
  const std::string stateText = EntryForStage(row.sDes, animal);
  const bool isGrown = animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN;
  if (animal.bIsAte && !isGrown) {  // it grows
    // The text is captured by value, because the countdown calls back after this method has
    // returned.
    return timeLeft->CountDownTo(Rangeland_Module::GetModule().NextStageTime(animal), [stateText](int seconds) {
      return stateText + " " + TimeUtil::ConvertSecsToTime(seconds);
    });
  }
  timeLeft->Stop();  // it writes into Txt_AnimalState, too
  Txt_AnimalState->text = isGrown ? stateText : stateText + "<color=#ff0000>(饥饿中)</color>";  // "hungry"
}

void RL_Lobby_AnimalState::SetIsNearestAnimal(bool nearest) {
  IsNearestAnimal = nearest;
  ShowNormalState();
}

void RL_Lobby_AnimalState::ShowNormalState() {
  NormalState->SetActive(IsNearestAnimal);
  // A reaction to food stays visible even if the hero walks away before it ends.
  GetNode().SetActive(IsNearestAnimal || FeedState->IsActive());  // an empty label needs no updates
}

void RL_Lobby_AnimalState::ShowFeedState(bool likesFood) {
  constexpr double duration = 3;  // s
  NormalState->SetActive(false);
  FeedState->SetActive(true);
  EnjoyIt->SetActive(likesFood);
  NotEnjoy->SetActive(!likesFood);
  GetNode().SetActive(true);
  // If a second meal came 2 s after the first, the first one's call would otherwise end the new
  // reaction after only 1 s.
  CancelCalls("reaction");  // of the food before
  CallLater("reaction", duration, [this] {
    // Switched off first, because ShowNormalState reads it to decide whether the label stays
    // visible.
    FeedState->SetActive(false);
    ShowNormalState();
  });
}

void RL_Lobby_AnimalState::LateUpdate() {
  constexpr Vector3 aboveAnimal{0, 4.5f, 0};
  if (Target) PlaceOnScreen(GetNode(), Target->WorldTransform().position + aboveAnimal);
}

// --- an animal

Row<TPastureItem> RL_Lobby_Animal::GetRow() const {
  return CDTMgr::Instance().DT_PastureItem.GetItemByID(slotData->iAnimalID);
}
bool RL_Lobby_Animal::IsGrown() const { return slotData->iAnimalStatus == EN_ANIMAL_STATUS_GROWN; }

void RL_Lobby_Animal::InitSelfWithSlotData(const Ref<TAnimalSlot>& animal) {
  // The label comes first so that UpdateSelf can fill it, and BeginWalk last because it plays a
  // clip of the model that UpdateSelf binds. Without a label template the animal lives on without
  // one; each later use checks for that.
  if (const Node* const labelTemplate = ResourceMgr::LoadGameObj(labelPath)) {
    Node& labels = *MarlGameViewMgr::Get().UIRoot_Common();
    label = &MarlGameViewMgr::CloneToParent<RL_Lobby_AnimalState>(*labelTemplate, labels);
    label->SetTarget(GetNode());
  }
  UpdateSelf(animal);
  BeginWalk();
}

void RL_Lobby_Animal::UpdateSelf(const Ref<TAnimalSlot>& animal) {
  const auto old = std::exchange(slotData, animal);
  // Needs a new slot object for each change: if the shown one were altered in place, old and new
  // would be the same object, and the model would stay. On the first call there is no old one, so
  // the model is bound.
  if (!old || old->iAnimalID != animal->iAnimalID || old->iAnimalStatus != animal->iAnimalStatus) BindModel();
  if (const auto row = GetRow(); row && label) label->UpdateSelfWithAnimalSlotData(*animal, *row);
}

static bool IsIdleClip(std::string_view clip) {
  // Compares parts of the name in lower case: "Idle" and "Eat01" are kept, "Run" and "Dead01" are
  // not.
  const std::string name = LowerCase(clip);
  return name.find("run") == name.npos && name.find("dead") == name.npos && name.find("hit") == name.npos;
}

// Replaces the model: each stage of the animal's growth has its own.
void RL_Lobby_Animal::BindModel() {
  if (model) model->Destroy();
  // The clips belong to the model just destroyed. If one of the checks below fails, the animal
  // still wanders, but PlayClip does nothing and idle pauses have no length.
  animation = {};
  idleClips.clear();

  // --- finds the template
  const auto row = GetRow();
  // "no data about this animal"
  if (!row) return Diagnostic::Error("PastureItem ID = {0}的数据无法找到", slotData->iAnimalID);
  const std::string characterID = EntryForStage(row->sMonsterID, *slotData);
  // An entry that can't be read as a number is looked up as id 0.
  const auto character = CDTMgr::Instance().DT_Character_Char.GetItemByID(ParseInt(characterID).value_or(0));
  // "no data about this character"
  if (!character) return Diagnostic::Error("Character ID = {0}的数据无法找到", characterID);
  const std::string path(character->sModelID);
  const Node* const modelTemplate = Assets::FindTemplate(path);
  // "can't load the model"
  if (!modelTemplate) return Diagnostic::Error("[RL_Lobby_Animal]无法加载到模型资源:{0}", path);

  // --- creates the model
  Node& newModel = modelTemplate->Clone(&GetNode());
  const float scale = ParseFloat(character->sBodyScale).value_or(1);
  // Replaces the whole local transform, so the model also sits at the animal's own origin.
  newModel.local = {.scale = {scale, scale, scale}};
  model = &newModel;

  // --- finds its clips
  if (!newModel.Get<ModelMask>()) return Diagnostic::Error("[RL_Lobby_Animal] Mask == null");
  const auto clipPlayers = newModel.GetAllBelow<ClipPlayer>();
  if (clipPlayers.empty()) return Diagnostic::Error("[RL_Lobby_Animal] Animation == null");
  animation = clipPlayers[0];
  for (const std::string& name : animation->ClipNames()) {
    if (IsIdleClip(name)) idleClips.push_back(name);
  }
  // The animal can reach a new stage while the hero stands at it, and then must not start running.
  PlayClip(isNearest ? "Idle" : "Run");
}

void RL_Lobby_Animal::PlayClip(const std::string& name) {
  if (animation) animation->Play(name);
}

void RL_Lobby_Animal::BeginWalk() {
  constexpr float speed = 0.5f;  // per second
  walkStart = GetNode().local.position;
  walkEnd = Rangeland_Module::GetRandomPosInRangland();
  actionTime = 0;
  // A way of 3 takes 6 s. If start and end are the same, the duration is 0 and the next update
  // goes on to an idle clip.
  actionDuration = (walkEnd - walkStart).Length() / speed;
  GetNode().local.rotation = Quaternion::Facing(walkEnd - walkStart);
  PlayClip("Run");
  state = E_Moving;
}

void RL_Lobby_Animal::BeginIdleClip() {
  actionTime = actionDuration = 0;  // without idle clips, the animal walks on in the next frame
  if (!idleClips.empty()) {
    // The names come from this animation, so it exists whenever the list isn't empty.
    const std::string& name = idleClips[std::size_t(LocalRandom::Next(0, int(idleClips.size())))];
    actionDuration = animation->Find(name)->Length();
    PlayClip(name);
  }
  state = E_Play;
}

void RL_Lobby_Animal::Update() {
  // The time stands still while the hero is near, so an interrupted walk later goes on from the
  // same point.
  if (isNearest || state == E_Waiting) return;
  actionTime += Time::Delta();
  const bool isOver = actionTime >= actionDuration;
  if (isOver && state == E_Moving) {
    BeginIdleClip();
  } else if (isOver) {
    BeginWalk();
  } else if (state == E_Moving) {
    // The duration can't be 0 here, since the time is still below it.
    GetNode().local.position = walkStart.Lerp(walkEnd, float(actionTime / actionDuration));
  }
}

void RL_Lobby_Animal::SetIsNearestAnimal(bool nearest) {
  isNearest = nearest;
  PlayClip(nearest ? "Idle" : "Run");  // after an interrupted idle clip, it runs on the spot
  if (const auto row = GetRow(); row && nearest) CSoundMgr::Instance().MPlaySound(row->iNearSoundId);
  if (label) label->SetIsNearestAnimal(nearest);
}

void RL_Lobby_Animal::Feed(int item, int bagCell) {
  const auto likesFood = Rangeland_Module::GetModule().Feed(*slotData, item, bagCell);
  // Tests whether there is an answer, not what it is: a food that the animal dislikes gives false,
  // and still shows a reaction.
  if (likesFood && label) label->ShowFeedState(*likesFood);  // empty: it doesn't eat any more
}

void RL_Lobby_Animal::OnDisable() {
  // Showing the animal again doesn't bring the label back; the next SetIsNearestAnimal(true) or
  // ShowFeedState does.
  if (label) label->GetNode().SetActive(false);
}
void RL_Lobby_Animal::OnDestroy() {
  if (label) label->GetNode().Destroy();
}

// --- the herd

// Creates an animal or a dropping at a random place.
static Node* SpawnOnRanch(const char* templatePath, std::string name, Node& ranch) {
  const Node* const itsTemplate = ResourceMgr::LoadGameObj(templatePath);
  if (!itsTemplate) return nullptr;
  Node& node = itsTemplate->Clone(&ranch);
  node.name = std::move(name);
  // The random place is used as a local position, here and in BeginWalk, so it counts from the
  // ranch's node.
  node.local = {.position = Rangeland_Module::GetRandomPosInRangland()};
  return &node;
}

RL_Lobby_Animal* RanchHerd::Find(int slot) const {
  const auto found =
      std::ranges::find_if(animals, [slot](const auto& animal) { return animal && animal->Slot().iSlotID == slot; });
  return found == animals.end() ? nullptr : found->Get();
}

void RanchHerd::AddAnimal(const Ref<TAnimalSlot>& animal, Node& ranch) {
  // A slot has one view at most. If another animal has moved into the slot, UpdateSelf exchanges
  // the model.
  if (RL_Lobby_Animal* const shownAnimal = Find(animal->iSlotID)) return shownAnimal->UpdateSelf(animal);
  Node* const node = SpawnOnRanch(animalPath, Format("Animal_{0}_{1}", animal->iAnimalID, animal->iSlotID), ranch);
  if (!node) return;
  animals.push_back(node->Get<RL_Lobby_Animal>());
  animals.back()->InitSelfWithSlotData(animal);
}

void RanchHerd::UpdateAllAnimals(Node& ranch) {
  Rangeland_Module& module = Rangeland_Module::GetModule();
  // With slots 1, 2 and 3 shown and 2, 3 and 4 in the data, this destroys 1; the loop below then
  // updates 2 and 3, and creates 4. References that are already dead are dropped, too.
  std::erase_if(animals, [&](const Weak<RL_Lobby_Animal>& animal) {
    const bool isStillThere = animal && module.GetAnimalSlotBySlotID(animal->Slot().iSlotID);
    if (animal && !isStillThere) animal->DestroySelf();
    return !isStillThere;
  });
  for (const auto& animal : module.GetModuleData().vAnimal) AddAnimal(animal, ranch);
}

void RanchHerd::UpdateAnimal(const Ref<TAnimalSlot>& animal) {
  // Unlike AddAnimal, this ignores a slot that isn't shown.
  if (RL_Lobby_Animal* const shownAnimal = Find(animal->iSlotID)) shownAnimal->UpdateSelf(animal);
}

void RanchHerd::UpdateAllShit(Node& ranch) {
  constexpr int maxDroppings = 30;
  // If the data says 45, 30 are shown. After a pick-up removes one view, the next call fills up to
  // 30 again.
  const int count = std::clamp(Rangeland_Module::GetModule().GetModuleData().usShitNum, 0, maxDroppings);
  while (int(droppings.size()) > count) {  // for example, if the reply to a pick-up was lost
    if (droppings.back()) droppings.back()->Destroy();
    droppings.pop_back();
  }
  while (int(droppings.size()) < count) {
    // If the template is missing, a null entry is added, so the loop still ends; users of the list
    // check for null. Names can repeat after a pick-up from the middle, so they don't identify a
    // dropping.
    droppings.push_back(SpawnOnRanch(droppingPath, Format("BianBian_{0}", droppings.size()), ranch));
  }
}

void RanchHerd::ShowOrHideSelf(bool isShown) {
  for (const auto& animal : animals) {
    if (animal) animal->GetNode().SetActive(isShown);
  }
  for (const auto& dropping : droppings) {
    if (dropping) dropping->SetActive(isShown);
  }
}

void RanchHerd::DestroyAll() {
  // The list is emptied before the loop, so code that runs during the destruction finds no
  // half-destroyed herd.
  for (const auto& animal : std::exchange(animals, {})) {
    if (animal) animal->DestroySelf();
  }
  for (const auto& dropping : std::exchange(droppings, {})) {
    if (dropping) dropping->Destroy();
  }
}

void RegisterRanchTemplates() {
  // Has to run before the first AddAnimal, which expects this component on the cloned node.
  Assets::AddTemplate<RL_Lobby_Animal>(animalPath);
  Assets::AddTemplate(droppingPath, [](Node&) {});  // has no components
  RegisterWidget<RL_Lobby_AnimalState>(labelPath);
}
