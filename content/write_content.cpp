// Packs the sample game: write_content SOURCE LIST TARGET. LIST is a file that names the files to pack below SOURCE,
// one a line.
//   config/                          all rows become one file, the config blob
//   skillCfg/ ColliderCfg/ AnimCfg/  a file for each id
//   CollisionCfg/                    one file
//   Map/                             each drawing becomes a map file
//   others                           are copied
// The packed files have the paths by which the client asks for them.
#include <fcntl.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <sstream>
#include <tuple>

#include "battle/level/map_writer.h"
#include "battle/skilldata/record_json.h"
#include "battle/skilldata/skill_records.h"
#include "battle/sync/serializer.h"
#include "battle/world/entity_classes.h"
#include "battle/world/layer_collisions.h"
#include "battle/world/world_mgr.h"
#include "config/content_writer.h"
#include "platform/failure.h"
#include "platform/formats/json.h"
#include "platform/text.h"
#include "shell/app/layers.h"

namespace fs = std::filesystem;

static std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw Failure("cannot be read");
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return std::move(bytes).str();
}

static void Write(const fs::path& path, const std::string& bytes) {
  static std::set<fs::path> written;
  if (!written.insert(path).second) throw Failure(path.stem().string() + " is there twice");
  fs::create_directories(path.parent_path());
  if (!(std::ofstream(path, std::ios::binary) << bytes)) throw Failure("cannot write " + path.string());
}

// Throws if an object has two members of the same name. A reader of JSON keeps only the last, so the first would be
// lost.
static void RejectDuplicateKeys(const std::string& text) {
  std::vector<std::set<std::string>> names;  // of the objects that are open, the innermost last
  using Event = nlohmann::json::parse_event_t;
  std::ignore = nlohmann::json::parse(text, [&](int, Event event, const nlohmann::json& name) {
    if (event == Event::object_start) names.emplace_back();
    if (event == Event::object_end) names.pop_back();
    if (event == Event::key && name != "//" && !names.back().insert(name).second) {
      throw Failure(name.get<std::string>() + " is there twice");
    }
    return true;
  });
}

static void PackSkills(const std::string& text, const fs::path& target) {
  const Json skills = Json::Parse(text);
  RejectDuplicateKeys(text);
  for (const auto& [id, fields] : skills.Fields()) {
    if (id == "//") continue;
    QVSkillEditor::Skill skill;
    QVSkillEditor::ReadJson(fields, skill);
    Write(target / ("Skill_" + id + ".bytes"), skill.SerializeToBytes(skill));
  }
}

// Lines of cells below a line with the names of the columns; the first cell is an id.
using TextRow = std::vector<std::pair<std::string, std::string>>;
static std::vector<TextRow> ReadRows(const std::string& text) {
  std::vector<std::string> columns;
  std::vector<TextRow> rows;
  for (const std::string_view line : Split(text, '\n')) {
    if (line.empty() || line[0] == '#') continue;
    std::istringstream source{std::string(line)};
    std::vector<std::string> cells;
    for (std::string cell; source >> cell;) cells.push_back(cell);
    if (columns.empty()) {
      columns = cells;
      continue;
    }
    if (cells.size() != columns.size()) throw Failure("a row has too few or too many cells: " + std::string(line));
    TextRow& row = rows.emplace_back();
    for (std::size_t i = 0; i < cells.size(); ++i) row.emplace_back(columns[i], cells[i]);
  }
  return rows;
}

static void PackColliders(const std::string& text, const fs::path& target) {
  for (const TextRow& row : ReadRows(text)) {
    Serializer file;
    for (const char* const column : {"shape", "centerX", "centerY", "centerZ", "x", "y", "z"}) {
      const auto cell = std::ranges::find(row, column, &TextRow::value_type::first);
      const auto number = cell == row.end() ? std::nullopt : ParseInt(cell->second);
      if (!number) throw Failure(row[0].second + " has no number for " + column);
      file.Write(*number);
    }
    Write(target / ("ColliderCfg_" + row[0].second + ".bytes"), file.CopyData());
  }
}

// The packed files have numbers in place of the clips' names: their places in this list.
// clang-format off
static constexpr std::string_view clips[] = {
    "Raw", "Idle", "Run", "Hitted", "Dizzy", "Dead", "AttackPrev", "FowardAttackPrev", "AttackEnd", "Skill", "FowardSkill",
    "SkillEnd", "Call", "Continuous", "JumpPrev", "JumpEnd", "Fell", "BackAttackPrev", "BackSkill", "Victory", "Defeat",
    "Prepare", "Cumulate", "FowardPrepare", "FowardCumulate", "BackPrepare", "BackCumulate", "Skill01", "Skill02", "Skill03",
    "Skill04", "Skill05"
};
// clang-format on

static void PackClips(const std::string& text, const fs::path& target) {
  for (const TextRow& row : ReadRows(text)) {
    Serializer lengths;
    int count = 0;
    for (std::size_t i = 1; i < row.size(); ++i) {
      const auto& [name, seconds] = row[i];
      const auto clip = std::ranges::find(clips, name);
      if (clip == std::end(clips)) throw Failure("there is no clip " + name);
      if (!ParseFloat(seconds)) throw Failure(row[0].second + " has no number for " + name);
      if (ParseFP(seconds) == 0) continue;
      lengths.Write(int32_t(clip - clips));
      lengths.Write(ParseFP(seconds));
      ++count;
    }
    Serializer file;
    file.Write(count);
    Write(target / ("AnimCfg_" + row[0].second + ".bytes"), file.CopyData() + lengths.CopyData());
  }
}

static void PackCollisions(const std::string& text, const fs::path& target) {
  const std::map<std::string, int> layers = {{"Player", CLayerMgr::Player}, {"Monster", CLayerMgr::Monster},
                                             {"Bullet", CLayerMgr::Bullet}, {"MapOutWall", CLayerMgr::MapOutWall},
                                             {"Stone", CLayerMgr::Stone},   {"BulletResist", CLayerMgr::BulletResist}};
  CustomPhysicsConfig config;
  config.physics2DEnabled = false;  // otherwise the matrix below would not count
  const auto layer = [&](const std::string& name) {
    const auto found = layers.find(name);
    if (found == layers.end()) throw Failure("there is no layer " + name);
    return found->second;
  };
  for (const TextRow& row : ReadRows(text)) config.IgnoreLayerCollision(layer(row[0].second), layer(row[1].second));
  Write(target / "CollisionCfg.bytes", config.ToBytes());
}

// Puts the folder `fresh` in the place of `old`, and deletes the old one. Games and tests may be running, and open
// files by their paths: these always lead to a file, before and after the exchange.
static void Replace(const fs::path& old, const fs::path& fresh) {
  if (renameat2(AT_FDCWD, fresh.c_str(), AT_FDCWD, old.c_str(), RENAME_EXCHANGE) == 0) {
    fs::remove_all(fresh);  // now this is the old one
  } else {                  // there is no old one, or this file system can't exchange folders
    fs::remove_all(old);
    fs::rename(fresh, old);
  }
}

int main(int count, char** arguments) {
  if (count != 4) return std::cerr << "write_content SOURCE LIST TARGET\n", 2;
  const fs::path source = arguments[1], game = arguments[3];
  const fs::path target = game.string() + ".new";  // takes the place of the game when it is complete
  fs::remove_all(target);                          // of a packing that has failed or was interrupted
  std::set<fs::path> files;                        // sorted, so that every build packs the same bytes
  std::istringstream list(ReadFile(arguments[2]));
  for (std::string name; std::getline(list, name);) files.insert(name);
  std::string configBlob;
  ConfigRows rows;
  EntityClasses roomObjects;
  RegisterRoomObjects(roomObjects);
  const auto exists = [&](int id) {  // true: a map may name this id
    const bool isFloor = id >= 10100 && id < 10200;
    return isFloor || roomObjects.Has(WorldMgr::GetTypeID(id)) || rows.fileOfRow.contains({"Character_Char", id});
  };
  bool failed = false;
  const auto report = [&](const fs::path& name, const std::string& what) {
    std::cerr << (source / name).string() << ": error: " << what << "\n";
    failed = true;
  };
  const auto pack = [&](const fs::path& name) {
    const fs::path folder = *name.begin();
    try {
      const std::string bytes = ReadFile(source / name);
      std::string text = bytes;
      std::erase(text, '\r');  // of line ends from Windows
      if (folder == "config") {
        configBlob += WriteConfigBlob(text, &rows, name);
      } else if (folder == "skillCfg") {
        PackSkills(text, target / folder);
      } else if (folder == "ColliderCfg") {
        PackColliders(text, target / folder);
      } else if (folder == "AnimCfg") {
        PackClips(text, target / folder);
      } else if (folder == "CollisionCfg") {
        PackCollisions(text, target / folder);
      } else if (folder == "Map") {
        Write((target / name).replace_extension("tmx"), WriteLevelMap(text, exists));
      } else {
        Write(target / name, bytes);
      }
    } catch (const std::exception& error) { report(name, error.what()); }
  };
  const auto isTable = [](const fs::path& name) { return *name.begin() == "config"; };
  for (const fs::path& name : files) {  // the tables first: maps are checked against them
    if (isTable(name)) pack(name);
  }
  if (!failed) {  // otherwise a missing row may be in a file that couldn't be read
    for (const auto& [file, description] : rows.FindMissingRows()) report(file, description);
  }
  for (const fs::path& name : files) {
    if (!isTable(name)) pack(name);
  }
  if (failed) return 1;
  Write(target / "DataTable/china/data.bytes", configBlob);
  Replace(game, target);
  return 0;
}
