#include "platform/net/http_stream.h"

#include <curl/curl.h>

#include <algorithm>
#include <cstring>

#include "platform/failure.h"

using Clock = std::chrono::steady_clock;

struct HttpStream::Transfer {
  explicit Transfer(const std::atomic<bool>& stopped) : stopped(stopped) {
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    if (ready == CURLE_OK) curl = curl_easy_init(), multi = curl_multi_init();
    if (!curl || !multi) throw Failure("no HTTP client");
  }
  ~Transfer() {
    curl_multi_remove_handle(multi, curl);
    curl_easy_cleanup(curl);
    curl_multi_cleanup(multi);
  }
  Transfer(const Transfer&) = delete;

  static std::size_t OnBody(char* bytes, std::size_t, std::size_t size, void* self) {
    static_cast<Transfer*>(self)->body.append(bytes, size);
    return size;
  }
  // Called with each line of the head. Only the empty line at its end counts as data: a server that goes on sending
  // header lines for ever is as useless as a silent one.
  static std::size_t OnHeaderLine(char*, std::size_t, std::size_t size, void* self) {
    constexpr std::size_t emptyLine = 2;  // "\r\n"
    if (size == emptyLine) static_cast<Transfer*>(self)->lastData = Clock::now();
    return size;
  }

  bool Fail(const char* why) {
    error = why;
    isOver = true;
    return false;
  }

  // Waits for the next bytes of the body, which replace the old ones. False: there are no more.
  bool ReceiveMore() {
    body.clear();
    read = 0;
    while (!isOver) {
      if (stopped) return Fail("stopped");
      int ignored = 0;
      curl_multi_perform(multi, &ignored);
      while (const CURLMsg* const message = curl_multi_info_read(multi, &ignored)) {
        if (message->msg != CURLMSG_DONE) continue;
        isOver = true;
        if (message->data.result != CURLE_OK) error = curl_easy_strerror(message->data.result);
      }
      if (!body.empty()) {
        lastData = Clock::now();
        return true;
      }
      if (isOver) break;
      curl_off_t connectTime = 0;  // 0: not connected yet, for which connectTimeout counts
      curl_easy_getinfo(curl, CURLINFO_PRETRANSFER_TIME_T, &connectTime);
      if (connectTime == 0) lastData = Clock::now();
      if (Clock::now() - lastData > dataTimeout) return Fail("the server says nothing");
      constexpr int longestWait = 20;  // ms; then `stopped` is tested again
      curl_multi_poll(multi, nullptr, 0, longestWait, nullptr);
    }
    return false;
  }

  std::string Header(const char* name) const {
    curl_header* found = nullptr;
    return curl_easy_header(curl, name, 0, CURLH_HEADER, -1, &found) == CURLHE_OK ? found->value : "";
  }

  const std::atomic<bool>& stopped;
  CURL* curl = nullptr;
  CURLM* multi = nullptr;
  std::string body;      // the bytes that came last
  std::size_t read = 0;  // how many of them Read() has returned
  std::string error;
  bool isOver = false;  // nothing more will come
  Clock::time_point lastData = Clock::now();
};

// The complete URL of a redirect, whose location may be only a path. Empty: there is none, or it is malformed.
static std::string ResolveRedirect(const std::string& url, const std::string& location) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> address(curl_url(), curl_url_cleanup);
  char* whole = nullptr;
  if (location.empty() || curl_url_set(address.get(), CURLUPART_URL, url.c_str(), 0) != CURLUE_OK ||
      curl_url_set(address.get(), CURLUPART_URL, location.c_str(), 0) != CURLUE_OK ||
      curl_url_get(address.get(), CURLUPART_URL, &whole, 0) != CURLUE_OK)
    return "";
  const std::string result = whole;
  curl_free(whole);
  return result;
}

HttpStream::HttpStream(const std::string& url, int64_t start, int64_t end, const std::atomic<bool>& stopped)
    : transfer(new Transfer(stopped)) {
  CURL* const curl = transfer->curl;
  const std::string range = std::to_string(start) + "-" + (end < start ? "" : std::to_string(end));
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  if (start >= 0) curl_easy_setopt(curl, CURLOPT_RANGE, range.c_str());
  curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);    // signals would reach other threads
  curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);  // the destructor doesn't wait for the look-up of a host name
  curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT_MS, long(connectTimeout.count()));
  curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, 262'144L);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Transfer::OnBody);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, transfer.get());
  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, Transfer::OnHeaderLine);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, transfer.get());
  curl_multi_add_handle(transfer->multi, curl);

  if (!transfer->ReceiveMore() && !transfer->error.empty()) return;  // without an error, the body is empty
  long code = 0;
  curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &code);
  status = int(code);
  contentType = transfer->Header("Content-Type");
  contentRange = transfer->Header("Content-Range");
  location = ResolveRedirect(url, transfer->Header("Location"));
  curl_off_t length = -1;
  curl_easy_getinfo(curl, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
  contentLength = length;
}
HttpStream::~HttpStream() = default;

std::size_t HttpStream::Read(char* bytes, std::size_t size) {
  std::size_t done = 0;
  while (done < size && (transfer->read < transfer->body.size() || transfer->ReceiveMore())) {
    const std::size_t part = std::min(size - done, transfer->body.size() - transfer->read);
    std::memcpy(bytes + done, transfer->body.data() + transfer->read, part);
    transfer->read += part;
    done += part;
  }
  return done;
}

const std::string& HttpStream::Error() const { return transfer->error; }
