#include "battle/objects/theme_hazard_turns.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

// --- which hazards a room has, and where

namespace {

Ref<ThemeHazard> CreateMechanismEntity(HazardTheme type, TSVector position) {
  WorldMgr& world = *WorldMgr::Get();
  const auto create = [&]<class T>() -> Ref<ThemeHazard> {
    return world.CreateEntity<T>(int(type), position, Rotation::identity);
  };
  switch (type) {
    case HazardTheme::EHill: return create.operator()<HazardSpikes>();
    case HazardTheme::EDesert: return create.operator()<QuicksandHazard>();
    case HazardTheme::EEarthCore: return create.operator()<BurningTile>();
    case HazardTheme::EOcean: return create.operator()<SharkHazard>();
    case HazardTheme::EBiohazard: return create.operator()<BiohazardTile>();
    case HazardTheme::EMagic: return create.operator()<LightningPlate>();
    case HazardTheme::EIce: break;
  }
  return nullptr;
}

// The columns or rows of the lightning plates: the middle, and every ninth one on both sides. In a room of 30 cells,
// these are 15, 6 and 24.
std::vector<int> Lattice(int size) {
  constexpr int pitch = 9;
  const int middle = size / 2;
  std::vector<int> places{middle};
  for (int distance = pitch; distance < size; distance += pitch) {
    if (middle - distance > 0) places.push_back(middle - distance);
    if (middle + distance < size) places.push_back(middle + distance);
  }
  return places;
}

std::vector<TSVector> PlacesOf(HazardTheme type, const CRoomInstance& room) {
  // All at (0, 0, 0) for now. ResetMechanismsPos() scatters them when they are switched on.
  const auto scattered = [&](int perThousandCells) {
    return std::vector<TSVector>(std::size_t(room.RoomWidth() * room.RoomHeight() * perThousandCells / 1000));
  };
  switch (type) {
    case HazardTheme::EHill:
    case HazardTheme::EEarthCore: return scattered(80);
    case HazardTheme::EBiohazard: return scattered(75);
    case HazardTheme::EMagic: break;
    default: return {room.GetRoomCenterWorldPos()};
  }
  std::vector<TSVector> places;
  for (const int x : Lattice(room.RoomWidth())) {
    for (const int y : Lattice(room.RoomHeight()))
      places.push_back(CMapMgr::GetWorldPosition(room.StartX() + x, room.StartY() + y));
  }
  return places;
}

FP Now() { return WorldMgr::Get()->CurTime(); }

}  // namespace

// --- the turns of a room

HazardTurns::HazardTurns(Ref<CRoomInstance> room, FP AliveTime, FP Interval)
    : RoomInst(std::move(room)), AliveTime(AliveTime), Interval(Interval) {}

Ref<HazardTurns> HazardTurns::Create(HazardTheme type, const Ref<CRoomInstance>& room) {
  switch (type) {
    // The numbers: s of a turn, and s between two turns.
    case HazardTheme::EHill: return Make<ScatteredHazardTurns>(room, 3, 8);
    case HazardTheme::EEarthCore:
    case HazardTheme::EBiohazard: return Make<ScatteredHazardTurns>(room, 3, 9);
    default: return Make<SteadyHazardTurns>(room);
  }
}

void HazardTurns::SetActive(bool active) {
  if (std::exchange(bIsActive, active) != active) pendingSwitch = active;
}

void HazardTurns::SetAllOn(const MechanismList& mechanisms, bool on) {
  for (const auto& mechanism : mechanisms) mechanism->SetOn(on);
}

void HazardTurns::FrameTick(const MechanismList& mechanisms) {
  if (mechanisms.empty()) return;
  if (pendingSwitch) SetAllOn(mechanisms, *std::exchange(pendingSwitch, std::nullopt));
  const FP now = Now();
  const bool isFirstTurn = LastEnableTime == 0;
  const bool isPauseOver = !bIsMechanismRunning && LastDisableTime > 0 && now > LastDisableTime + Interval;
  const bool isTurnOver = bIsMechanismRunning && AliveTime > 0 && now > LastEnableTime + AliveTime;
  if (isFirstTurn || isPauseOver) {
    ResetMechanismsPos(mechanisms);
    bIsMechanismRunning = true;
    LastEnableTime = now;
    if (bIsActive) SetAllOn(mechanisms, true);
  } else if (isTurnOver) {
    bIsMechanismRunning = false;
    LastDisableTime = now;
    if (bIsActive) SetAllOn(mechanisms, false);
  } else if (bIsActive) {
    for (const auto& mechanism : mechanisms) mechanism->FrameTick();
  }
}

void SteadyHazardTurns::FrameTick(const MechanismList& mechanisms) {
  HazardTurns::FrameTick(mechanisms);
  const ERoomState state = RoomInst->RoomState();
  if (std::exchange(roomState, state) == state) return;
  for (const auto& mechanism : mechanisms) mechanism->IsTrapEnabled = state == ERoomState::eFight;
}

// --- tiles and spikes

static CRoomGrid GridOf(const Ref<CRoomInstance>& room) {
  CWayFinding finding;
  finding.Init(room);
  return finding.GetRoomGrid();
}

ScatteredHazardTurns::ScatteredHazardTurns(Ref<CRoomInstance> room, FP AliveTime, FP Interval)
    : HazardTurns(std::move(room), AliveTime, Interval), roomGrid(GridOf(RoomInst)) {
  constexpr int side = 3;  // of a block, in cells
  const int width = RoomInst->RoomWidth(), height = RoomInst->RoomHeight();
  for (int y = 0; y < height; y += side) {
    for (int x = 0; x < width; x += side)
      gridAreas.push_back({x, y, std::min(side, width - x), std::min(side, height - y), {}});
  }
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) PlayerTriggerDic[player->ID];  // adds him
}

// Draws cells of the block until one is free. After too many draws, this is the last cell, free or not.
Vector2Int ScatteredHazardTurns::RoomGridArea::GetSelectGridIdx(const CRoomGrid& grid) {
  Vector2Int cell;
  const auto draw = [&] {
    cell.x = StartIdxX + RandomMgr::Get().Range(0, 1000) % SizeX;
    cell.y = StartIdxY + RandomMgr::Get().Range(0, 1000) % SizeY;
  };
  const auto isFree = [&] {
    return std::ranges::find(selectedGrids, cell) == selectedGrids.end() && !grid.IsWallOrObstacle(cell.x, cell.y);
  };
  draw();
  for (int again = 0; again <= SizeX * SizeY && !isFree(); ++again) draw();
  selectedGrids.push_back(cell);
  return cell;
}

TSVector ScatteredHazardTurns::GetSingleMechanismEntityPos(int area) {
  const Vector2Int cell = gridAreas[std::size_t(area)].GetSelectGridIdx(roomGrid);
  return CMapMgr::GetWorldPosition(cell.x + RoomInst->StartX(), cell.y + RoomInst->StartY());
}

// Spreads the hazards evenly over the room. If there are more hazards than blocks, all blocks get the same number of
// them. Otherwise all quarters of the room do. The hazards that are left over get blocks by chance.
void ScatteredHazardTurns::ResetMechanismsPos(const MechanismList& mechanisms) {
  for (RoomGridArea& area : gridAreas) area.selectedGrids.clear();
  const int count = int(mechanisms.size()), areas = int(gridAreas.size());
  const bool hasForEachArea = count > areas;
  const int evenlySpread = hasForEachArea ? count / areas * areas : count / 4 * 4;
  for (int i = 0; i < count; ++i) {
    int area = 0;
    if (i >= evenlySpread) {
      area = RandomMgr::Get().Range(0, areas - 1);
    } else if (hasForEachArea) {
      area = i % areas;
    } else {
      const int quarter = i / (count / 4), firstArea = quarter * (areas / 4);
      area = RandomMgr::Get().Range(firstArea, firstArea + areas / 4);
    }
    mechanisms[std::size_t(i)]->SetPosition(GetSingleMechanismEntityPos(area));
  }
}

void ScatteredHazardTurns::AddPlayerHurtData(const Player& player, bool inRange) {
  const auto found = PlayerTriggerDic.find(player.ID);
  if (found != PlayerTriggerDic.end()) found->second.InRangeCnt += inRange ? 1 : -1;
}

// When the tiles are switched, they forget the heroes on them. So their numbers begin at 0 again here, too.
void ScatteredHazardTurns::SetAllOn(const MechanismList& mechanisms, bool on) {
  HazardTurns::SetAllOn(mechanisms, on);
  for (auto& [player, data] : PlayerTriggerDic) data.InRangeCnt = 0;
}

void ScatteredHazardTurns::FrameTick(const MechanismList& mechanisms) {
  if (!std::exchange(isHelperSet, true)) {
    for (const auto& mechanism : mechanisms) {
      if (auto* const tile = dynamic_cast<BurningTile*>(mechanism.Get())) tile->RoomMgrHelper = this;
    }
  }
  HazardTurns::FrameTick(mechanisms);
  if (IsRunning()) TriggerPlayersHurt();
}

void ScatteredHazardTurns::TriggerPlayersHurt() {
  constexpr FP damageInterval = 1;  // s
  constexpr int damage = 1, burningBuff = 9419;
  WorldMgr& world = *WorldMgr::Get();
  for (Player* const player : world.GetPlayers()) {
    const auto found = PlayerTriggerDic.find(player->ID);
    if (found == PlayerTriggerDic.end() || player->IsDead()) continue;
    auto& [lastHurt, touchedTiles] = found->second;
    if (touchedTiles < 1 || Now() <= lastHurt + damageInterval) continue;
    lastHurt = Now();
    player->BeHit({.num = damage});
    world.SendBuff(player, burningBuff);
  }
}

// --- the manager of a room

bool RoomHazards::IsAllowToCreateMechanism(ERoomType room, int theme) {
  switch (HazardTheme(theme)) {
    case HazardTheme::EHill:
    case HazardTheme::EDesert:
    case HazardTheme::EEarthCore:
    case HazardTheme::EOcean:
    case HazardTheme::EBiohazard: return room == ERoomType::eMonster || room == ERoomType::eBoss;
    case HazardTheme::EMagic: return room == ERoomType::eMonster;
    default: return false;
  }
}

Ref<RoomHazards> RoomHazards::CreateMechanismRoomMgr(const Ref<CRoomInstance>& room, int theme) {
  if (!room || !IsAllowToCreateMechanism(room->RoomType(), theme)) return nullptr;
  return Make<RoomHazards>(room);
}

RoomHazards::RoomHazards(Ref<CRoomInstance> room, HazardTheme type) : m_RoomInst(std::move(room)), type(type) {}

void RoomHazards::AddPlayerMove() {
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) m_PlayerInRangeFlagDic[player->ID] = false;
  ListenToPlayerMoves({this, &RoomHazards::OnPlayerMove});
}

void RoomHazards::OnPlayerMove(Player& player) {
  constexpr FP c_ActiveRange = 25;  // m
  m_PlayerInRangeFlagDic[player.ID] = player.Position().DistanceTo(m_RoomInst->GetRoomCenterWorldPos()) < c_ActiveRange;
}

void RoomHazards::CreateMechanisms() {
  m_mechanismMgrHeler = HazardTurns::Create(type, m_RoomInst);
  if (IsAllowToCreateMechanism(m_RoomInst->RoomType(), int(type))) {
    for (const TSVector place : PlacesOf(type, *m_RoomInst))
      m_MechanismLst.push_back(CreateMechanismEntity(type, place));
  }
  m_mechanismMgrHeler->SetActive(false);  // no hero counts as near before his next step
}

void RoomHazards::FrameTick() {
  if (!m_mechanismMgrHeler) CreateMechanisms();
  if (m_PlayerInRangeFlagDic.empty()) AddPlayerMove();
  const auto isNear = [&](const Player* player) { return m_PlayerInRangeFlagDic[player->ID]; };
  const bool isAnybodyNear = std::ranges::any_of(WorldMgr::Get()->GetPlayers(), isNear);
  if (std::exchange(bIsMechanismActive, isAnybodyNear) != isAnybodyNear) m_mechanismMgrHeler->SetActive(isAnybodyNear);
  m_mechanismMgrHeler->FrameTick(m_MechanismLst);
}

void RoomHazards::OnDispose() {
  for (const auto& mechanism : std::exchange(m_MechanismLst, {})) mechanism->DisposeAll();
  m_mechanismMgrHeler = nullptr;
  StopListeningToPlayerMoves({this, &RoomHazards::OnPlayerMove});
}

// --- all rooms

void HazardSystem::OnEnterNewMap() {
  for (const auto& [room, manager] : std::exchange(m_MechanismRoomDic, {})) manager->OnDispose();
}
void HazardSystem::CallDestroy() { OnEnterNewMap(); }

void HazardSystem::FrameTick() {
  for (const auto& [room, manager] : m_MechanismRoomDic) manager->FrameTick();
}
