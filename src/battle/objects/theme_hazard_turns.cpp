/*
 * Creates the hazards of each registered room and drives them. The first tick of a room makes its
 * hazards and starts listening to the heroes' steps; each tick then tells the turns whether a hero
 * is near, and ticks them. Steady hazards stay on while that is so, while scattered ones alternate
 * between turns on new cells and pauses. Disposing of a room removes its hazards and its listener
 * together.
 */
#include "battle/objects/theme_hazard_turns.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

static FP Now() { return WorldMgr::Get()->CurTime(); }

// --- the hazards of a room

HazardTurns::HazardTurns(Ref<CRoomInstance> room, MechanismList hazards)
    : hazards(std::move(hazards)), room(std::move(room)) {
  // Has to agree with isHeroNear, which starts as false: SetHeroNear() only acts on a change, so
  // hazards left on here would stay on until a hero came and went.
  SwitchAll(false);
}

void HazardTurns::SwitchAll(bool on) {
  for (const auto& hazard : hazards) hazard->SetOn(on);
}

void HazardTurns::TickAll() {
  for (const auto& hazard : hazards) hazard->FrameTick();
}

void HazardTurns::SetHeroNear(bool isNear) {
  // RoomHazards calls this at each tick. Without this check, spikes would be switched on again
  // each time, which restarts their two seconds, and they would never strike.
  if (isHeroNear == isNear) return;
  isHeroNear = isNear;
  SwitchAll(isNear);
}

void SteadyHazardTurns::FrameTick() {
  if (isHeroNear) TickAll();
  const ERoomState state = room->RoomState();
  if (std::exchange(roomState, state) == state) return;
  // After the room's fight, these hazards don't strike any more. Quicksand still pulls the heroes.
  for (const auto& hazard : hazards) hazard->IsTrapEnabled = state == ERoomState::eFight;
}

// --- hazards that move

static CRoomGrid GridOf(const Ref<CRoomInstance>& room) {
  CWayFinding finding;
  finding.Init(room);
  return finding.GetRoomGrid();
}

// GridOf() gets the member room, not the parameter: inRoom has been moved into the base class by
// then.
ScatteredHazardTurns::ScatteredHazardTurns(Ref<CRoomInstance> inRoom, MechanismList hazards, FP pauseLength)
    : HazardTurns(std::move(inRoom), std::move(hazards)), pauseLength(pauseLength), roomGrid(GridOf(room)) {
  constexpr int side = 3;  // of a block, in cells
  // A room of 30 x 20 cells gets 10 columns and 7 rows of blocks, 70 in all. Those in the last row
  // are only 2 cells high, since 18 + 3 would exceed 20.
  const int width = room->RoomWidth(), height = room->RoomHeight();
  for (int y = 0; y < height; y += side) {
    for (int x = 0; x < width; x += side)
      blocks.push_back({x, y, std::min(side, width - x), std::min(side, height - y), {}});
  }
}

void ScatteredHazardTurns::FrameTick() {
  constexpr FP turnLength = 3;  // s
  const FP phaseLength = phase == Phase::Turn ? turnLength : pauseLength;
  // The first tick begins a turn at once. With a pause of 8 s, a new turn then comes about every
  // 11 s.
  if (phase == Phase::BeforeFirstTurn || Now() > phaseStart + phaseLength) {
    BeginNextPhase();
  } else if (isHeroNear) {
    TickAll();
  }
  if (phase == Phase::Turn) HurtHeroesOnTiles();
}

void ScatteredHazardTurns::BeginNextPhase() {
  phase = phase == Phase::Turn ? Phase::Pause : Phase::Turn;
  phaseStart = Now();
  // Moves the hazards before they are switched on, so that they appear on their new cells. Spikes
  // switched on here strike 2 s later, within the turn of 3 s.
  if (phase == Phase::Turn) ScatterHazards();
  if (isHeroNear) SwitchAll(phase == Phase::Turn);
}

// Spreads the hazards evenly over the room. If there are more hazards than blocks, all blocks get the same number of
// them. Otherwise all quarters of the room do. The hazards that are left over get blocks by chance.
void ScatteredHazardTurns::ScatterHazards() {
  for (Block& block : blocks) block.usedCells.clear();
  const int hazardCount = int(hazards.size()), blockCount = int(blocks.size());
  const bool hasForEachBlock = hazardCount > blockCount;
  const int groups = hasForEachBlock ? blockCount : 4;
  // For example, 50 hazards and 70 blocks make 4 groups of 50 / 4 = 12: 48 hazards are spread
  // evenly, and the last 2 get any block.
  const int evenlySpread = hazardCount / groups * groups;
  for (int i = 0; i < hazardCount; ++i) {
    int block = 0;
    if (i >= evenlySpread) {
      block = RandomMgr::Get().Range(0, blockCount);
    } else if (hasForEachBlock) {
      block = i % blockCount;
    } else {
      // hazardCount / 4 can't be 0 here: with fewer than 4 hazards, evenlySpread is 0 and chance
      // places them all. Blocks are listed row by row, so a quarter is a band across the room: of
      // 70 blocks, the first has 0 to 16 and the second 17 to 34. Range() must leave out its upper
      // end, or the index could pass the last block.
      const int quarter = i / (hazardCount / 4);
      block = RandomMgr::Get().Range(quarter * blockCount / 4, (quarter + 1) * blockCount / 4);
    }
    const Vector2Int cell = blocks[std::size_t(block)].DrawFreeCell(roomGrid);
    hazards[std::size_t(i)]->SetPosition(CMapMgr::GetWorldPosition(cell.x + room->StartX(), cell.y + room->StartY()));
  }
}

Vector2Int ScatteredHazardTurns::Block::DrawFreeCell(const CRoomGrid& grid) {
  Vector2Int cell;
  const auto draw = [&] {
    cell.x = x + RandomMgr::Get().Range(0, 1000) % width;
    cell.y = y + RandomMgr::Get().Range(0, 1000) % height;
  };
  const auto isFree = [&] {
    return std::ranges::find(usedCells, cell) == usedCells.end() && !grid.IsWallOrObstacle(cell.x, cell.y);
  };
  draw();
  // A block of 3 x 3 cells gets up to 10 draws after the first. The limit ends the search in a
  // block without free cells; the last draw is then taken unchecked.
  for (int again = 0; again <= width * height && !isFree(); ++again) draw();
  usedCells.push_back(cell);
  return cell;
}

// Hurts each hero once a second, however many tiles he touches.
void ScatteredHazardTurns::HurtHeroesOnTiles() {
  constexpr FP interval = 1;  // s
  constexpr int damage = 1, burningBuff = 9419;
  WorldMgr& world = *WorldMgr::Get();
  for (Player* const player : world.GetPlayers()) {
    const bool isOnTile = std::ranges::any_of(hazards, [&](const auto& hazard) {
      // Spikes give null here: they hurt heroes in their own FrameTick(), while tiles only
      // remember who stands on them.
      const auto* const tile = dynamic_cast<const BurningTile*>(hazard.Get());
      return tile && tile->IsTouchedBy(*player);
    });
    FP& lastBurn = lastBurns[player->ID];
    if (!isOnTile || player->IsDead() || Now() <= lastBurn + interval) continue;
    lastBurn = Now();
    player->BeHit({.num = damage});
    world.SendBuff(player, burningBuff);
  }
}

// --- which hazards a room has, and where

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
  return Make<RoomHazards>(room, HazardTheme(theme));
}

RoomHazards::RoomHazards(Ref<CRoomInstance> room, HazardTheme theme) : room(std::move(room)), theme(theme) {}

static Ref<ThemeHazard> CreateHazard(HazardTheme theme, TSVector position) {
  WorldMgr& world = *WorldMgr::Get();
  const auto create = [&]<class T>() -> Ref<ThemeHazard> {
    return world.CreateEntity<T>(int(theme), position, Rotation::identity);
  };
  switch (theme) {
    case HazardTheme::EHill: return create.operator()<HazardSpikes>();
    case HazardTheme::EDesert: return create.operator()<QuicksandHazard>();
    case HazardTheme::EEarthCore:
    case HazardTheme::EBiohazard: return create.operator()<BurningTile>();
    case HazardTheme::EOcean: return create.operator()<SharkHazard>();
    case HazardTheme::EMagic: return create.operator()<LightningPlate>();
    // Has no hazard. CreateHazards() asks IsAllowToCreateMechanism() first, so this null doesn't
    // get into its list.
    case HazardTheme::EIce: break;
  }
  return nullptr;
}

// The columns or rows of the lightning plates: the middle, and every ninth one on both sides. In a room of 30 cells,
// these are 15, 6 and 24.
static std::vector<int> Lattice(int size) {
  constexpr int pitch = 9;
  const int middle = size / 2;
  std::vector<int> places{middle};
  for (int distance = pitch; distance < size; distance += pitch) {
    // With a size of 18, 9 - 9 and 9 + 9 both fail, and only the middle is left. With 20, 1 and 19
    // are added.
    if (middle - distance > 0) places.push_back(middle - distance);
    if (middle + distance < size) places.push_back(middle + distance);
  }
  return places;
}

static std::vector<TSVector> PlacesOf(HazardTheme theme, const CRoomInstance& room) {
  // All at (0, 0, 0) for now. ScatteredHazardTurns moves them when their turn begins.
  const auto scattered = [&](int perThousandCells) {
    // Rounded down: 30 x 20 cells with 80 per thousand give 48 hazards, and a room of 12 cells
    // gets none.
    return std::vector<TSVector>(std::size_t(room.RoomWidth() * room.RoomHeight() * perThousandCells / 1000));
  };
  switch (theme) {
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

Ref<HazardTurns> RoomHazards::CreateHazards() const {
  MechanismList hazards;
  // The constructor doesn't check this, so a room made without CreateMechanismRoomMgr() may not be
  // allowed any hazards. Its turns then get an empty list and do nothing.
  if (IsAllowToCreateMechanism(room->RoomType(), int(theme))) {
    for (const TSVector place : PlacesOf(theme, *room)) hazards.push_back(CreateHazard(theme, place));
  }
  constexpr FP pauseOfSpikes = 8, pauseOfTiles = 9;  // s
  switch (theme) {
    case HazardTheme::EHill: return Make<ScatteredHazardTurns>(room, hazards, pauseOfSpikes);
    case HazardTheme::EEarthCore:
    case HazardTheme::EBiohazard: return Make<ScatteredHazardTurns>(room, hazards, pauseOfTiles);
    default: return Make<SteadyHazardTurns>(room, hazards);
  }
}

void RoomHazards::OnPlayerMove(Player& player) {
  constexpr FP range = 25;  // m
  if (player.Position().DistanceTo(room->GetRoomCenterWorldPos()) < range) {
    heroesNearby.insert(player.ID);
  } else {
    heroesNearby.erase(player.ID);
  }
}

void RoomHazards::FrameTick() {
  if (!turns) {
    turns = CreateHazards();
    ListenToPlayerMoves({this, &RoomHazards::OnPlayerMove});
  }
  const auto isNear = [&](const Player* hero) { return heroesNearby.contains(hero->ID); };
  // Asks the players who are in the world now, so the id of a hero who has gone doesn't keep the
  // hazards on.
  turns->SetHeroNear(std::ranges::any_of(WorldMgr::Get()->GetPlayers(), isNear));
  turns->FrameTick();
}

void RoomHazards::OnDispose() {
  if (!turns) return;
  for (const auto& hazard : turns->hazards) hazard->DisposeAll();
  turns = nullptr;
  StopListeningToPlayerMoves({this, &RoomHazards::OnPlayerMove});
}

// --- all rooms

// Removes the hazards of the last map.
void HazardSystem::OnEnterNewMap() {
  // The member is emptied before the rooms are disposed of. The old map lives until the loop ends,
  // and keeps the rooms alive meanwhile.
  for (const auto& [index, room] : std::exchange(m_MechanismRoomDic, {})) room->OnDispose();
}

void HazardSystem::FrameTick() {
  for (const auto& [index, room] : m_MechanismRoomDic) room->FrameTick();
}
