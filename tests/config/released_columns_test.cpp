// The order of the sheets and columns in the tables. Players get new tables before the new client, and each client
// finds a column by its place. So new ones have to come behind those of the last release, which released_columns.txt
// lists. Each release writes that list anew, with $RELEASED_COLUMNS=new.
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>
#include <string_view>

#include "config/records.h"

// Returns a line such as "Curve_curve iID sNotes:text sValues:text".
static std::string Describe(const ConfigSheet& sheet) {
  std::string line(sheet.name);
  for (const ConfigField& column : sheet.fields)
    line += " " + std::string(column.name) + (column.isText ? ":text" : "");
  return line;
}

TEST(Columns, FollowThoseOfTheLastRelease) {
  const char* const file = "tests/config/released_columns.txt";
  const char* const request = std::getenv("RELEASED_COLUMNS");
  if (request && std::string_view(request) == "new") {
    std::ofstream list(file);
    for (const ConfigSheet& sheet : configSheets) list << Describe(sheet) << '\n';
  }
  std::ifstream list(file);
  ASSERT_TRUE(list) << file << " is not here: run this from the folder that has it";
  std::size_t count = 0;
  for (std::string released; std::getline(list, released); ++count) {
    ASSERT_LT(count, configSheets.size()) << "missing: " << released;
    const std::string now = Describe(configSheets[count]);
    EXPECT_TRUE((now + ' ').starts_with(released + ' '))
        << "Clients of the last release can't read these tables. Put new sheets and columns at the end.\nreleased: "
        << released << "\nnow:      " << now;
  }
  EXPECT_GT(count, 0u);
}
