// Writes the config records as a protocol-buffers schema: config_schema FILE
#include <fstream>

#include "config/records.h"

// Turns each sheet into a message and then lists all sheets as repeated fields of TAllGameCfg.
// Tags count from 1 in the order of the records, so reordering them changes the wire format.
int main(int count, char** arguments) {
  if (count != 2) return 2;
  std::ofstream schema(arguments[1]);
  schema << "syntax = \"proto2\";\npackage official;\n";
  for (const ConfigSheet& sheet : configSheets) {
    schema << "message T" << sheet.name << " {\n";
    int tag = 0;
    for (const ConfigField& field : sheet.fields) {
      schema << "  optional " << (field.isText ? "string " : "int32 ") << field.name << " = " << ++tag << ";\n";
    }
    schema << "}\n";
  }
  schema << "message TAllGameCfg {\n";
  int tag = 0;
  for (const ConfigSheet& sheet : configSheets) {
    schema << "  repeated T" << sheet.name << " rept" << sheet.name << " = " << ++tag << ";\n";
  }
  schema << "}\n";
  // A file that couldn't be opened or written also ends here, with exit code 1.
  return schema.flush() ? 0 : 1;
}
