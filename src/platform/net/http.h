// Requests to web servers. Certificates are checked.
#pragma once

#include <memory>
#include <string>
#include <vector>

struct HttpAnswer {
  int status = 0;     // 0: no answer came
  std::string body;   // also of an error status
  std::string error;  // empty when an answer came; of a form also when it was refused
};

HttpAnswer HttpGet(const std::string& url, const std::vector<std::string>& headers, int seconds);  // blocks

struct FormPart {
  std::string name, bytes;
  std::string fileName;  // empty for a plain field
  std::string type;      // as in "text/plain"; empty: as its file's name has it
};

// Sends a form, in a minute at most. Moves on only while it is asked whether it is done: once a frame.
class HttpPost {
 public:
  HttpPost(const std::string& url, const std::vector<FormPart>& parts);
  ~HttpPost();  // gives up
  bool IsDone();
  const HttpAnswer& Answer() const;

 private:
  struct Transfer;
  std::unique_ptr<Transfer> transfer;
};
