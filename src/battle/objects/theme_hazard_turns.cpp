#include "battle/objects/theme_hazard_turns.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

// --- which there are

namespace {

Ref<MechanismEntity> CreateMechanismEntity(EMechanismType type, TSVector position) {
  WorldMgr& world = *WorldMgr::Get();
  const auto create = [&]<class T>() -> Ref<MechanismEntity> {
    return world.CreateEntity<T>(int(type), position, Rotation::identity);
  };
  switch (type) {
    case EMechanismType::EHill: return create.operator()<MechanismEntityHill>();
    case EMechanismType::EDesert: return create.operator()<MechanismEntityDesert>();
    case EMechanismType::EEarthCore: return create.operator()<MechanismEntityEarthCore>();
    case EMechanismType::EOcean: return create.operator()<MechanismEntityOcean>();
    case EMechanismType::EBiohazard: return create.operator()<MechanismEntityBio>();
    case EMechanismType::EMagic: return create.operator()<MechanismEntityMagic>();
    case EMechanismType::EIce: break;
  }
  return nullptr;
}

// Places at a distance of 9 cells, from the middle to both sides: 15, 6 and 24 for a size of 30.
std::vector<int> Lattice(int size) {
  constexpr int pitch = 9;
  std::vector<int> places{size / 2};
  for (int step = pitch; step < size; step += pitch) {
    if (size / 2 - step > 0) places.push_back(size / 2 - step);
    if (size / 2 + step < size) places.push_back(size / 2 + step);
  }
  return places;
}

std::vector<TSVector> PlacesOf(EMechanismType type, const CRoomInstance& room) {
  // So many for each thousand cells of the room. ResetMechanismsPos gives them their places.
  const auto scattered = [&](int perThousand) {
    return std::vector<TSVector>(std::size_t(room.RoomWidth() * room.RoomHeight() * perThousand / 1000));
  };
  switch (type) {
    case EMechanismType::EHill:
    case EMechanismType::EEarthCore: return scattered(80);
    case EMechanismType::EBiohazard: return scattered(75);
    case EMechanismType::EMagic: break;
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

MechanismRoomMgrHelper::MechanismRoomMgrHelper(Ref<CRoomInstance> room, FP AliveTime, FP Interval)
    : RoomInst(std::move(room)), AliveTime(AliveTime), Interval(Interval) {}

Ref<MechanismRoomMgrHelper> MechanismRoomMgrHelper::Create(EMechanismType type, const Ref<CRoomInstance>& room) {
  switch (type) {
    case EMechanismType::EHill: return Make<MechanismEarthCoreRoomMgrHelper>(room, 3, 8);  // 3 s on, 8 s off
    case EMechanismType::EEarthCore:
    case EMechanismType::EBiohazard: return Make<MechanismEarthCoreRoomMgrHelper>(room, 3, 9);
    default: return Make<MechanismDesertRoomMgrHelper>(room);
  }
}

void MechanismRoomMgrHelper::SetActive(bool active) {
  if (std::exchange(bIsActive, active) != active) pendingSwitch = active;
}

void MechanismRoomMgrHelper::SetAllOn(const MechanismList& mechanisms, bool on) {
  for (const auto& mechanism : mechanisms) mechanism->SetOn(on);
}

void MechanismRoomMgrHelper::FrameTick(const MechanismList& mechanisms) {
  if (mechanisms.empty()) return;
  if (pendingSwitch) SetAllOn(mechanisms, *std::exchange(pendingSwitch, std::nullopt));
  const FP now = Now();
  const bool isPauseOver = !bIsMechanismRunning && LastDisableTime > 0 && now > LastDisableTime + Interval;
  if (isPauseOver || LastEnableTime == 0) {
    ResetMechanismsPos(mechanisms);
    bIsMechanismRunning = true;
    LastEnableTime = now;
    if (bIsActive) SetAllOn(mechanisms, true);
  } else if (bIsMechanismRunning && AliveTime > 0 && now > LastEnableTime + AliveTime) {
    bIsMechanismRunning = false;
    LastDisableTime = now;
    if (bIsActive) SetAllOn(mechanisms, false);
  } else if (bIsActive) {
    for (const auto& mechanism : mechanisms) mechanism->FrameTick();
  }
}

void MechanismDesertRoomMgrHelper::FrameTick(const MechanismList& mechanisms) {
  MechanismRoomMgrHelper::FrameTick(mechanisms);
  const ERoomState state = RoomInst->RoomState();
  if (std::exchange(roomState, state) == state) return;
  for (const auto& mechanism : mechanisms) mechanism->IsTrapEnabled = state == ERoomState::eFight;
}

// --- tiles and spikes

static CRoomGrid GridOf(const Ref<CRoomInstance>& room) {
  CWayFinding ways;
  ways.Init(room);
  return ways.GetRoomGrid();
}

MechanismEarthCoreRoomMgrHelper::MechanismEarthCoreRoomMgrHelper(Ref<CRoomInstance> room, FP AliveTime, FP Interval)
    : MechanismRoomMgrHelper(std::move(room), AliveTime, Interval), roomGrid(GridOf(RoomInst)) {
  constexpr int side = 3;
  const int width = RoomInst->RoomWidth(), height = RoomInst->RoomHeight();
  for (int y = 0; y < height; y += side) {
    for (int x = 0; x < width; x += side)
      gridAreas.push_back({x, y, std::min(side, width - x), std::min(side, height - y), {}});
  }
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) PlayerTriggerDic[player->ID];
}

// Draws cells of the block until one is free, or until there were too many draws. Then it is the last one, free or not.
Vector2Int MechanismEarthCoreRoomMgrHelper::RoomGridArea::GetSelectGridIdx(const CRoomGrid& grid) {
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

TSVector MechanismEarthCoreRoomMgrHelper::GetSingleMechanismEntityPos(int area) {
  const Vector2Int cell = gridAreas[std::size_t(area)].GetSelectGridIdx(roomGrid);
  return CMapMgr::GetWorldPosition(cell.x + RoomInst->StartX(), cell.y + RoomInst->StartY());
}

// Spreads the hazards evenly over the room. If there are more of them than blocks, each block gets as many as any
// other; otherwise each quarter of the blocks does. Those that are left over get blocks by chance.
void MechanismEarthCoreRoomMgrHelper::ResetMechanismsPos(const MechanismList& mechanisms) {
  for (RoomGridArea& area : gridAreas) area.selectedGrids.clear();
  const int count = int(mechanisms.size()), areas = int(gridAreas.size());
  const int even = areas < count ? count / areas * areas : count / 4 * 4;
  for (int i = 0; i < count; ++i) {
    int area = 0;
    if (i >= even) {
      area = RandomMgr::Get().Range(0, areas - 1);
    } else if (areas < count) {
      area = i % areas;
    } else {
      const int first = i / (count / 4) * (areas / 4);
      area = RandomMgr::Get().Range(first, first + areas / 4);
    }
    mechanisms[std::size_t(i)]->SetPosition(GetSingleMechanismEntityPos(area));
  }
}

void MechanismEarthCoreRoomMgrHelper::AddPlayerHurtData(const Player& player, bool inRange) {
  const auto found = PlayerTriggerDic.find(player.ID);
  if (found != PlayerTriggerDic.end()) found->second.InRangeCnt += inRange ? 1 : -1;
}

// When the tiles are switched, they forget the heroes on them, so this does, too.
void MechanismEarthCoreRoomMgrHelper::SetAllOn(const MechanismList& mechanisms, bool on) {
  MechanismRoomMgrHelper::SetAllOn(mechanisms, on);
  for (auto& [player, data] : PlayerTriggerDic) data.InRangeCnt = 0;
}

void MechanismEarthCoreRoomMgrHelper::FrameTick(const MechanismList& mechanisms) {
  if (!std::exchange(isHelperSet, true)) {
    for (const auto& mechanism : mechanisms) {
      if (auto* const tile = dynamic_cast<MechanismEntityEarthCore*>(mechanism.Get())) tile->RoomMgrHelper = this;
    }
  }
  MechanismRoomMgrHelper::FrameTick(mechanisms);
  if (IsRunning()) TriggerPlayersHurt();
}

void MechanismEarthCoreRoomMgrHelper::TriggerPlayersHurt() {
  constexpr FP demageInterval = 1;
  constexpr int trapDamage = 1, buff = 9419;
  WorldMgr& world = *WorldMgr::Get();
  for (Player* const player : world.GetPlayers()) {
    const auto found = PlayerTriggerDic.find(player->ID);
    if (found == PlayerTriggerDic.end() || found->second.InRangeCnt < 1 || player->IsDead()) continue;
    if (Now() <= found->second.LastTriTime + demageInterval) continue;
    found->second.LastTriTime = Now();
    player->BeHit({.num = trapDamage});
    world.SendBuff(player, buff);
  }
}

// --- the manager of a room

bool CMechanismRoomMgr::IsAllowToCreateMechanism(ERoomType room, int theme) {
  switch (EMechanismType(theme)) {
    case EMechanismType::EHill:
    case EMechanismType::EDesert:
    case EMechanismType::EEarthCore:
    case EMechanismType::EOcean:
    case EMechanismType::EBiohazard: return room == ERoomType::eMonster || room == ERoomType::eBoss;
    case EMechanismType::EMagic: return room == ERoomType::eMonster;
    default: return false;
  }
}

Ref<CMechanismRoomMgr> CMechanismRoomMgr::CreateMechanismRoomMgr(const Ref<CRoomInstance>& room, int theme) {
  if (!room || !IsAllowToCreateMechanism(room->RoomType(), theme)) return nullptr;
  return Make<CMechanismRoomMgr>(room);
}

CMechanismRoomMgr::CMechanismRoomMgr(Ref<CRoomInstance> room, EMechanismType type)
    : m_RoomInst(std::move(room)), type(type) {}

void CMechanismRoomMgr::AddPlayerMove() {
  for (const Player* const player : WorldMgr::Get()->GetPlayers()) m_PlayerInRangeFlagDic[player->ID];
  ListenToPlayerMoves({this, &CMechanismRoomMgr::OnPlayerMove}, true);
}

void CMechanismRoomMgr::OnPlayerMove(Player& player) {
  constexpr FP c_ActiveRange = 25;
  m_PlayerInRangeFlagDic[player.ID] = player.Position().DistanceTo(m_RoomInst->GetRoomCenterWorldPos()) < c_ActiveRange;
}

void CMechanismRoomMgr::CreateMechanisms() {
  m_mechanismMgrHeler = MechanismRoomMgrHelper::Create(type, m_RoomInst);
  if (IsAllowToCreateMechanism(m_RoomInst->RoomType(), int(type))) {
    for (const TSVector place : PlacesOf(type, *m_RoomInst))
      m_MechanismLst.push_back(CreateMechanismEntity(type, place));
  }
  m_mechanismMgrHeler->SetActive(false);  // until a hero comes near
}

void CMechanismRoomMgr::FrameTick() {
  if (m_PlayerInRangeFlagDic.empty()) AddPlayerMove();
  const auto isNear = [&](const Player* player) { return m_PlayerInRangeFlagDic[player->ID]; };
  const bool active = std::ranges::any_of(WorldMgr::Get()->GetPlayers(), isNear);
  if (std::exchange(bIsMechanismActive, active) != active && m_mechanismMgrHeler)
    m_mechanismMgrHeler->SetActive(active);
  if (!m_mechanismMgrHeler) CreateMechanisms();  // the first tick: no hero counts as near before his next step
  m_mechanismMgrHeler->FrameTick(m_MechanismLst);
}

void CMechanismRoomMgr::OnDispose() {
  for (const auto& mechanism : std::exchange(m_MechanismLst, {})) mechanism->DisposeAll();
  m_mechanismMgrHeler = nullptr;
  ListenToPlayerMoves({this, &CMechanismRoomMgr::OnPlayerMove}, false);
}

// --- all rooms

void MechanismSystem::OnEnterNewMap() {
  for (const auto& [room, manager] : std::exchange(m_MechanismRoomDic, {})) manager->OnDispose();
}
void MechanismSystem::CallDestroy() { OnEnterNewMap(); }

void MechanismSystem::FrameTick() {
  for (const auto& [room, manager] : m_MechanismRoomDic) manager->FrameTick();
}
