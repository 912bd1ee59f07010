// What the game knows of the battle it plays in: alone, or as one of a team.
#pragma once

#include <atomic>

class Battle_Module {
 public:
  static bool IsTeamMode() { return teamMode; }
  static int GetTeamCount() { return teamMode ? int(teamCount) : 1; }
  static void SetTeam(bool team, int count) { teamMode = team, teamCount = count; }

 private:
  static inline std::atomic<bool> teamMode = false;
  static inline std::atomic<int> teamCount = 1;
};
