/*
 * Turns the editor's XML into a LevelMap, replacing tile numbers with ids on the way.
 * ReadLevelMap() is the way in: it uses one MapReader for one Read(), and turns an exception into
 * a logged error and no map. Read() checks the size, fills the two base grids, cuts each room out
 * of its layers, and sorts the rooms at the end. Pits are drawn by chance while cells are read, so
 * the reading order decides which monsters appear.
 */
#include "battle/level/map_file.h"

#include <algorithm>

#include "battle/level/map_mgr.h"
#include "battle/level/object_ids.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/levels.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "platform/formats/xml.h"

// --- what the ids stand for

ERoomObjType CMapMgr::GetGoodType(int id) {
  constexpr IdRange objects{1, 99998}, fightingTraps{10900, 10999}, fighters{100000, 999999};
  constexpr IdRange helpers{160000, 169999}, wildAnimals{200000, 299999};
  constexpr IdRange bosses{50000, 50999};  // without the first digit: 150001 and 350001 are bosses
  // The order of these checks matters, because the ranges overlap: 10950 is also in objects, and
  // 160001 and 200001 are also in fighters.
  if (fightingTraps.Contains(id)) return ERoomObjType::NeutralTrap;
  if (objects.Contains(id)) return ERoomObjType::Goods;
  if (helpers.Contains(id)) return ERoomObjType::Assist;
  if (wildAnimals.Contains(id)) return ERoomObjType::MonsterEco;
  if (!fighters.Contains(id)) return ERoomObjType::Empty;
  // 150001 gives 50001, a boss; 100101 gives 101, a plain monster.
  return bosses.Contains(id % 100000) ? ERoomObjType::Boss : ERoomObjType::Monster;
}
bool CMapMgr::IsMonster(int id) {
  const ERoomObjType type = GetGoodType(id);
  return type == ERoomObjType::Monster || type == ERoomObjType::Boss;
}

// The id of what the editor's tile stands for. A pit becomes one of its monsters by chance, or 0. Other numbers, such
// as 0 for an empty cell, stay as they are.
static int TmxID2EntityID(int tmxID, int themeID) {
  constexpr IdRange objects{1001, 99998}, fighters{100001, 999998}, pits{1000001, 9999998};
  if (objects.Contains(tmxID)) return tmxID - EditorTiles::objectOffset;
  if (fighters.Contains(tmxID)) return tmxID - EditorTiles::fighterOffset;
  if (!pits.Contains(tmxID)) return tmxID;
  // Tile 1100007 is pit 7. The draw happens during the read, so the same file can give other
  // monsters each time, and the team's size plays a part.
  return CDTMgr::Instance().DT_Stage_Monster.GetMonsterIdByPitId(tmxID - EditorTiles::pitOffset, themeID,
                                                                 BattleContext::Get().TeamCount());
}

// --- rooms

static bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

const RoomLayerInfo* CRoomTmxInfo::GetBaseLayerInfo() const {
  const auto found =
      std::ranges::find_if(roomLayerInfos, [](const auto& layer) { return Contains(layer.LayerName, "obstacle"); });
  return found == roomLayerInfos.end() ? nullptr : &*found;
}
int CRoomTmxInfo::GetMonsterLayerCount() const {
  return int(
      std::ranges::count_if(roomLayerInfos, [](const auto& layer) { return Contains(layer.LayerName, "monster"); }));
}
static bool HasAny(const CRoomTmxInfo& room, bool (*isWanted)(int id)) {
  return std::ranges::any_of(room.roomLayerInfos,
                             [&](const auto& layer) { return std::ranges::any_of(layer.RoomLayerMap, isWanted); });
}
// Looks at all layers, after the pits are drawn: a room whose pits all gave 0, and that has no
// other monster, is no monster room.
bool CRoomTmxInfo::IsMonsterRoom() const { return HasAny(*this, CMapMgr::IsMonster); }
bool CRoomTmxInfo::IsBossRoom() const { return HasAny(*this, CMapMgr::IsBoss); }

// --- the file

namespace {

class MapReader {
 public:
  MapReader(std::string_view text, int themeID) : document(text), themeID(themeID), maxCells(text.size()) {}
  LevelMap Read();

 private:
  // Reads the cells of a row one by one.
  class RowReader {
   public:
    RowReader(std::string_view text, int firstColumn) : rest(text) {
      // Skipped cells aren't parsed, so text in them that is no number goes unnoticed; a row that
      // ends too early throws here already.
      for (int skipped = 0; skipped < firstColumn; ++skipped) NextCell();
    }
    int Next() {
      const std::string_view cell = NextCell();
      if (const auto number = ParseInt(cell)) return *number;
      throw Failure("damaged map: a cell holds \"" + std::string(cell.substr(0, 20)) + "\"");
    }

   private:
    std::string_view NextCell() {
      // After "7,8" has given 7 and 8, rest is empty and a third call throws. A trailing comma
      // leaves one more cell, an empty one, which matters only if it is read.
      if (!rest) throw Failure("damaged map: a row is too short");
      const std::size_t comma = rest->find(',');
      const std::string_view cell = rest->substr(0, comma);
      if (comma == cell.npos) {
        rest.reset();
      } else {
        rest->remove_prefix(comma + 1);
      }
      return cell;
    }
    std::optional<std::string_view> rest;  // the cells to come; empty: there are none
  };

  // The rows of a layer, and the text behind the last line feed. The text before the first line feed is no row.
  static std::vector<std::string_view> SplitRows(const XmlNode& layer) {
    const auto data = layer.Children("data");
    if (data.empty() || layer.Attribute("name").empty())
      throw Failure("damaged map: a layer without its name or its data");
    auto rows = Split(data[0].Text(), '\n');
    // A line feed, "1,2", a line feed, "3,4" and a line feed split into four parts. Three are
    // left: two rows and the empty tail.
    rows.erase(rows.begin());
    return rows;
  }

  void ReadBaseLayers(const std::vector<XmlNode>& layers);
  std::optional<CRoomTmxInfo> ReadRoomName(std::string_view name);
  void ReadRoom(const XmlNode& group);

  const XmlDocument document;
  const int themeID;
  const std::size_t maxCells;  // a text of this length can't have more
  LevelMap map;
};

LevelMap MapReader::Read() {
  const XmlNode root = document.Root();
  const int64_t width = ParseInt(root.Attribute("width")).value_or(0),
                height = ParseInt(root.Attribute("height")).value_or(0);
  if (root.Name() != "map" || width < 1 || height < 1 || std::size_t(width * height) > maxCells) {
    throw Failure(Format("damaged map: a size of {0} x {1}", width, height));
  }
  // Must come after the size check, which keeps a short damaged file from asking for huge grids.
  // MapWidth() and MapHeight() work from here on.
  map.mapBase1_floor = map.mapBase2_wall = CellGrid(int(width), int(height));
  const auto layers = root.Children("layer");
  if (layers.empty()) throw Failure("地图中没有基础层");  // "the map has no base layer"
  // "Wrong number of base layers: there have to be two, with base1 and base2 in their names!" In fact, their names
  // needn't contain this.
  if (layers.size() != 2) Diagnostic::Error("地图中的基础层数量错误，必须有两层基础！名字中包含base1、base2");
  if (layers.size() < 2) throw Failure("damaged map: one base layer");
  ReadBaseLayers(layers);
  for (const XmlNode& group : root.Children("group")) ReadRoom(group);
  // Sorts by the sum of start column and row: (1,1) has 2 and comes before (12,1) with 13. Rooms
  // with equal sums keep the order of the file.
  std::ranges::stable_sort(map.RoomTmxInfos, {}, [](const auto& room) { return room->RoomStartX + room->RoomStartY; });
  return std::move(map);
}

void MapReader::ReadBaseLayers(const std::vector<XmlNode>& layers) {
  const bool isFloorFirst = Contains(layers[0].Attribute("name"), "floor");  // the second one's name doesn't count
  const auto floor = SplitRows(layers[isFloorFirst ? 0 : 1]), objects = SplitRows(layers[isFloorFirst ? 1 : 0]);
  const std::size_t lines = std::size_t(map.MapHeight()) + 1;  // with the text behind the last line feed
  if (floor.size() != lines || objects.size() != lines) throw Failure("damaged map: a base layer of another height");
  for (int y = 0; y < map.MapHeight(); ++y) {
    RowReader floorRow(floor[std::size_t(y)], 0), objectRow(objects[std::size_t(y)], 0);
    for (int x = 0; x < map.MapWidth(); ++x) {
      // Floor and object cells are read in turns. Reading one layer after the other could draw the
      // pits in another order.
      map.mapBase1_floor(x, y) = TmxID2EntityID(floorRow.Next(), themeID);
      map.mapBase2_wall(x, y) = TmxID2EntityID(objectRow.Next(), themeID);
    }
  }
}

// The header explains these names. They may end with a remark, such as "_copy".
std::optional<CRoomTmxInfo> MapReader::ReadRoomName(std::string_view name) {
  constexpr std::size_t roomNumbers = 9, roomMapNumbers = 4;
  const auto fields = Split(name, '_');  // the label and the numbers
  // The label counts as one field, and so must have no underscore. "start" with 9 numbers and
  // "copy" has 11 fields: no room map, and the remark is ignored. With 13 numbers there are 14
  // fields.
  const bool hasRoomMap = fields.size() > roomNumbers + roomMapNumbers;
  const std::size_t count = hasRoomMap ? roomNumbers + roomMapNumbers : roomNumbers;
  if (fields.size() <= count) return std::nullopt;
  std::vector<int> numbers;
  for (std::size_t i = 1; i <= count; ++i) {
    const auto number = ParseInt(fields[i]);
    if (!number) return std::nullopt;
    numbers.push_back(*number);
  }
  auto number = numbers.begin();
  const auto next = [&] { return *number++; };
  CRoomTmxInfo room;
  room.RoomName = name;
  room.RoomType = ERoomType(next());
  room.RoomWidth = next(), room.RoomHeight = next();
  room.RoomStartX = next(), room.RoomStartY = next();
  room.Corridor_E = next(), room.Corridor_S = next(), room.Corridor_W = next(), room.Corridor_N = next();
  // Braces guarantee that the next() calls run from left to right; as arguments in parentheses
  // they could run in another order. If several names have these numbers, the last one read wins.
  if (hasRoomMap) map.miniMap = LevelMap::MiniMapLayout{next(), next(), next(), next()};
  return room;
}

void MapReader::ReadRoom(const XmlNode& group) {
  const std::string_view name = group.Attribute("name");
  const auto layers = group.Children("layer");
  const bool hasBase =
      std::ranges::any_of(layers, [](const auto& layer) { return Contains(layer.Attribute("name"), "obstacle"); });
  const bool isNameTaken =
      std::ranges::any_of(map.RoomTmxInfos, [&](const auto& room) { return room->RoomName == name; });
  auto room = ReadRoomName(name);
  if (!room || !hasBase || isNameTaken) {
    Diagnostic::Error("地图中没有房间组的配置信息:" + std::string(name));  // "no settings for this room"
    return;
  }
  // Comparing start with mapSize - size avoids start + size, which could overflow for large
  // numbers in a name. In a map of 30 cells, a room of 9 may start at 0 to 21.
  const auto fits = [](int start, int size, int mapSize) {
    return start >= 0 && size > 0 && size <= mapSize && start <= mapSize - size;
  };
  if (!fits(room->RoomStartX, room->RoomWidth, map.MapWidth()) ||
      !fits(room->RoomStartY, room->RoomHeight, map.MapHeight())) {
    throw Failure("damaged map: outside of it lies the room " + room->RoomName);
  }
  for (const XmlNode& layer : layers) {
    const auto rows = SplitRows(layer);
    // The layers of a room count their rows from the top of the map: a room of 9 rows that starts
    // at row 1 needs at least 10.
    if (rows.size() < std::size_t(room->RoomStartY + room->RoomHeight))
      throw Failure("damaged map: too few rows in " + room->RoomName);
    CellGrid cells(room->RoomWidth, room->RoomHeight);
    for (int y = 0; y < room->RoomHeight; ++y) {
      RowReader row(rows[std::size_t(room->RoomStartY + y)], room->RoomStartX);
      for (int x = 0; x < room->RoomWidth; ++x) cells(x, y) = TmxID2EntityID(row.Next(), themeID);
    }
    room->roomLayerInfos.push_back({std::string(layer.Attribute("name")), std::move(cells)});
  }
  map.RoomTmxInfos.push_back(std::make_shared<const CRoomTmxInfo>(std::move(*room)));
}

}  // namespace

std::optional<LevelMap> ReadLevelMap(std::string_view text, int themeID, std::string_view file) {
  try {
    // The constructor runs inside the try as well, so an exception from building the document is
    // also logged. Rooms read before a failure are lost with the reader.
    return MapReader(text, themeID).Read();
  } catch (const std::exception& error) {
    Diagnostic::Error("{0}: {1}", file, error.what());
    return std::nullopt;
  }
}
