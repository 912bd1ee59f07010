// Requests to web servers. Certificates are checked.
#pragma once

#include <memory>
#include <string>
#include <vector>

// The path of a PEM file with the root certificates for HTTPS, also for HttpStream. Empty: libcurl uses those of the
// system. On Android, it doesn't find any. The host sets the path before the client starts.
inline std::string rootCertificates;

struct HttpReply {
  int status = 0;    // such as 200 or 404; 0: no reply came
  std::string body;  // also if the status is an error. At most 64 MB
  // Empty: a reply came. HttpPost also reports a status of 400 or more here, and HttpGet doesn't.
  std::string error;
};

// Blocks until the whole reply is there, or the time is over. A header looks like "Key: value".
HttpReply HttpGet(const std::string& url, const std::vector<std::string>& headers, int timeoutSeconds);

// A field of a web form.
struct FormPart {
  std::string name, bytes;
  std::string fileName;  // of an uploaded file; empty: the field isn't a file
  std::string type;      // such as "text/plain"; empty: the type follows from the file's name
};

// Sends a web form without blocking. Each call of Poll() sends and receives a little, so call it once a frame until it
// returns true. That also happens after a minute without a complete reply, with an error.
class HttpPost {
 public:
  HttpPost(const std::string& url, const std::vector<FormPart>& parts);
  ~HttpPost();  // ends the request if it isn't done
  bool Poll();
  const HttpReply& Reply() const;  // after Poll()

 private:
  struct Transfer;
  std::unique_ptr<Transfer> transfer;
};
