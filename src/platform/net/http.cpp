#include "platform/net/http.h"

#include <curl/curl.h>

#include "platform/failure.h"

namespace {

constexpr std::size_t maxBodySize = 64 << 20;

// The library calls this with each piece of the body. Its second argument is always 1.
std::size_t AppendToBody(char* bytes, std::size_t, std::size_t size, void* reply) {
  std::string& body = static_cast<HttpReply*>(reply)->body;
  if (size > maxBodySize - body.size()) return 0;  // the library then ends the request with an error
  body.append(bytes, size);
  return size;
}

struct Request {  // what HttpGet and HttpPost have in common
  explicit Request(const std::string& url) {
    static const CURLcode initialized = curl_global_init(CURL_GLOBAL_DEFAULT);
    curl = initialized == CURLE_OK ? curl_easy_init() : nullptr;
    if (!curl) throw Failure("no HTTP client");
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    if (!rootCertificates.empty()) curl_easy_setopt(curl, CURLOPT_CAINFO, rootCertificates.c_str());
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);  // signals would reach other threads
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, AppendToBody);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &reply);
  }
  ~Request() {
    curl_easy_cleanup(curl);
    curl_slist_free_all(headers);
    curl_mime_free(form);
  }
  Request(const Request&) = delete;
  Request& operator=(const Request&) = delete;

  void Finish(CURLcode result) {  // sets the status and the error; the body is there already
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    reply.status = result == CURLE_OK ? int(status) : 0;
    if (result != CURLE_OK) reply.error = curl_easy_strerror(result);
  }

  CURL* curl;
  curl_slist* headers = nullptr;
  curl_mime* form = nullptr;
  HttpReply reply;
};

}  // namespace

HttpReply HttpGet(const std::string& url, const std::vector<std::string>& headers, int timeoutSeconds) {
  Request request(url);
  for (const std::string& header : headers) request.headers = curl_slist_append(request.headers, header.c_str());
  curl_easy_setopt(request.curl, CURLOPT_HTTPHEADER, request.headers);
  curl_easy_setopt(request.curl, CURLOPT_TIMEOUT, long(timeoutSeconds));
  request.Finish(curl_easy_perform(request.curl));
  return std::move(request.reply);
}

struct HttpPost::Transfer {
  explicit Transfer(const std::string& url) : request(url), multi(curl_multi_init()) {
    if (!multi) throw Failure("no HTTP client");
  }
  ~Transfer() {
    curl_multi_remove_handle(multi, request.curl);
    curl_multi_cleanup(multi);
  }
  Request request;
  CURLM* multi;  // lets the request run without blocking
  bool done = false;
};

HttpPost::HttpPost(const std::string& url, const std::vector<FormPart>& parts) : transfer(new Transfer(url)) {
  Request& request = transfer->request;
  request.form = curl_mime_init(request.curl);
  for (const FormPart& part : parts) {
    curl_mimepart* field = curl_mime_addpart(request.form);
    curl_mime_name(field, part.name.c_str());  // these functions escape quotes and line breaks
    curl_mime_data(field, part.bytes.data(), part.bytes.size());
    if (!part.fileName.empty()) curl_mime_filename(field, part.fileName.c_str());
    if (!part.type.empty()) curl_mime_type(field, part.type.c_str());
  }
  curl_easy_setopt(request.curl, CURLOPT_MIMEPOST, request.form);
  constexpr long timeoutSeconds = 60;
  curl_easy_setopt(request.curl, CURLOPT_TIMEOUT, timeoutSeconds);
  curl_multi_add_handle(transfer->multi, request.curl);
}
HttpPost::~HttpPost() = default;

bool HttpPost::Poll() {
  if (transfer->done) return true;
  int ignored = 0;
  curl_multi_perform(transfer->multi, &ignored);
  while (const CURLMsg* message = curl_multi_info_read(transfer->multi, &ignored)) {
    if (message->msg != CURLMSG_DONE) continue;
    transfer->request.Finish(message->data.result);
    HttpReply& reply = transfer->request.reply;
    if (reply.status >= 400) reply.error = "status " + std::to_string(reply.status);
    transfer->done = true;
  }
  return transfer->done;
}

const HttpReply& HttpPost::Reply() const { return transfer->request.reply; }
